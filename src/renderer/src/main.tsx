import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { FirstPage } from "./app/first-page/FirstPage.tsx";

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <FirstPage />
  </StrictMode>,
);
