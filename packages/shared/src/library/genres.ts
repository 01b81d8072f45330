/**
 * Holds the fixed catalog of game genres, which ties an id and a label to the words that the
 * metadata service uses. Games carry the ids in their genre tags, so renaming an id would leave
 * tags already stored without an entry. In lower case, a word belongs to one genre only, counting
 * ids and labels as well as aliases; otherwise a word could not be resolved to a single genre.
 * Within one entry it may repeat, as "action" does.
 */
export interface GameGenreDescriptor {
  /**
   * Unique in the table and written in lower case. It can differ from the label: "tactical-rpg" is
   * shown as "Tactics".
   */
  readonly id: string;
  /**
   * Also has to stay unique when lower-cased, because the test counts it among the genre's words.
   */
  readonly label: string;
  /** Lower-case words of the metadata service that mean this genre. */
  readonly metadataAliases: readonly string[];
}

/** The genres that games can carry, in the order in which the page shows them. */
// biome-ignore format: reads as a table
export const defaultGameGenreDescriptors: readonly GameGenreDescriptor[] = [
  { id: "action", label: "Action", metadataAliases: ["action"] },
  { id: "adventure", label: "Adventure", metadataAliases: ["adventure"] },
  { id: "action-adventure", label: "Action Adventure", metadataAliases: ["action-adventure", "action adventure"] },
  { id: "platformer", label: "Platformer", metadataAliases: ["platformer", "platform"] },
  { id: "role-playing", label: "RPG", metadataAliases: ["rpg", "role-playing", "role playing", "role-playing (rpg)"] },
  { id: "action-rpg", label: "Action RPG", metadataAliases: ["action rpg", "action-rpg"] },
  { id: "tactical-rpg", label: "Tactics", metadataAliases: ["strategy rpg", "tactical rpg", "tactics"] },
  { id: "metroidvania", label: "Metroidvania", metadataAliases: ["metroidvania"] },
  { id: "puzzle", label: "Puzzle", metadataAliases: ["puzzle"] },
  { id: "arcade", label: "Arcade", metadataAliases: ["arcade"] },
  { id: "shooter", label: "Shooter", metadataAliases: ["shooter", "fps", "third-person shooter"] },
  { id: "shoot-em-up", label: "Shmup", metadataAliases: ["shoot 'em up", "shoot-em-up", "shmup"] },
  { id: "beat-em-up", label: "Beat 'em Up", metadataAliases: ["beat 'em up", "beat-em-up", "brawler"] },
  { id: "fighting", label: "Fighting", metadataAliases: ["fighting"] },
  { id: "racing", label: "Racing", metadataAliases: ["racing"] },
  { id: "sports", label: "Sports", metadataAliases: ["sports"] },
  { id: "strategy", label: "Strategy", metadataAliases: ["strategy"] },
  { id: "simulation", label: "Simulation", metadataAliases: ["simulation", "sim"] },
  { id: "rhythm", label: "Rhythm", metadataAliases: ["music", "rhythm"] },
  { id: "party", label: "Party", metadataAliases: ["party", "party game"] },
  { id: "pinball", label: "Pinball", metadataAliases: ["pinball"] },
  { id: "stealth", label: "Stealth", metadataAliases: ["stealth"] },
  { id: "survival-horror", label: "Horror", metadataAliases: ["horror", "survival horror", "survival-horror"] },
  { id: "roguelike", label: "Roguelike", metadataAliases: ["roguelike", "roguelite", "rogue-like", "rogue-lite"] },
  { id: "homebrew", label: "Homebrew", metadataAliases: ["homebrew"] },
];
