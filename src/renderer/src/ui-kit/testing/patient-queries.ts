/*
 * Gives Testing Library's asynchronous helpers the longest wait as their timeout.
 */
import { configure } from "@testing-library/react";
import { longestWaitMs } from "../../../../../tests/longest-wait.ts";

configure({ asyncUtilTimeout: longestWaitMs });
