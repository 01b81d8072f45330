import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { App } from "./app/root/App.tsx";
import { ApplicationContext } from "./app/root/ApplicationContext.ts";
import { createApplication } from "./app/root/create-application.ts";
import { startApplication } from "./app/root/start-application.ts";
import { withPlainFailures } from "./desktop.ts";

const application = createApplication(withPlainFailures(window.retrovaneDesktop));
startApplication(application);

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>
  </StrictMode>,
);
