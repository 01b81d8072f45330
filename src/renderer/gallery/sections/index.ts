import { Controls } from "./Controls.tsx";
import { Foundations } from "./Foundations.tsx";
import { Labels } from "./Labels.tsx";
import { Pictures } from "./Pictures.tsx";
import { Popups } from "./Popups.tsx";
import { Feedback, Games, Rows } from "./Rows.tsx";
import { Frames, Together } from "./Together.tsx";

/** In the order of the page; a title is also the id of its section. */
export const componentSections = [
  { title: "Foundations", Section: Foundations },
  { title: "Controls", Section: Controls },
  { title: "Labels and tiles", Section: Labels },
  { title: "Pictures", Section: Pictures },
  { title: "Popups", Section: Popups },
  { title: "Games", Section: Games },
  { title: "Rows", Section: Rows },
  { title: "Status and structure", Section: Feedback },
  { title: "Playing together", Section: Together },
  { title: "Frames", Section: Frames },
];
