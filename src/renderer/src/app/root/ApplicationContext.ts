import { createContext, useContext } from "react";
import type { Application } from "./create-application.ts";

export const ApplicationContext = createContext<Application | null>(null);

/** What the page knows and does. Components show a part of its stores with `useStore`. */
export function useApplication(): Application {
  const application = useContext(ApplicationContext);
  if (!application) throw new Error("This belongs inside the application.");
  return application;
}
