/** The base addresses of the maker's services; null where none is configured. */
export interface DesktopServiceConfigurationSnapshot {
  cheatServiceBaseUrl: string | null;
  metadataServiceBaseUrl: string | null;
  protectedClientBaseUrl: string | null;
}
