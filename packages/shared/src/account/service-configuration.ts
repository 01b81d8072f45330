/** Where the maker and the maker's services are reached; null where nothing is configured. */
export interface DesktopServiceConfigurationSnapshot {
  /** Draws a picture for each player of a lobby. */
  avatarServiceUrl: string | null;
  cheatServiceBaseUrl: string | null;
  metadataServiceBaseUrl: string | null;
  protectedClientBaseUrl: string | null;
  supportEmail: string | null;
  websiteUrl: string | null;
}
