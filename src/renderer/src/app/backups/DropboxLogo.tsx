/** Four leaves of a box, and its floor. */
export function DropboxLogo() {
  return (
    <svg aria-hidden="true" fill="currentColor" height="15" viewBox="0 0 24 24" width="15">
      <path d="M6 2 0 6l6 4 6-4zm12 0-6 4 6 4 6-4zM6 10l-6 4 6 4 6-4zm12 0-6 4 6 4 6-4zM6 19.3l6 4 6-4-6-4z" />
    </svg>
  );
}
