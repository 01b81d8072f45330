/*
 * Mounts the gallery into the element with the id root, and throws when there is none.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { GalleryPage } from "./GalleryPage.tsx";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element.");
createRoot(root).render(
  <StrictMode>
    <GalleryPage />
  </StrictMode>,
);
