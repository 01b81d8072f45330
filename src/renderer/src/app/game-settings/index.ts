export { DeleteRomConfirmationModal } from "./DeleteRomConfirmationModal.tsx";
export { RomSettingsDiscAttachModal } from "./RomSettingsDiscAttachModal.tsx";
export { RomSettingsModal } from "./RomSettingsModal.tsx";
