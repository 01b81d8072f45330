import { startGallery } from "./gallery-server.ts";

const { url } = await startGallery(5180);
console.log(`The UI kit is shown at ${url}`);
