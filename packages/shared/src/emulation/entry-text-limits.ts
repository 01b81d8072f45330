// How much the user may write about clips and saved states, in characters; the rest is cut.

export const maxSaveStateLibraryNotesLength = 1000;
export const saveStateTextLimits = { notes: maxSaveStateLibraryNotesLength, title: 96 };
export const clipTextLimits = { externalLink: 500, notes: 2000, title: 120 };

/** Of one entry. */
export const maxTags = 24;
export const longestTag = 32;
/** No tag of the user's, in whatever case: every kept state would carry it. */
export const reservedTag = "library";
