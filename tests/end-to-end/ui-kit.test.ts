/*
 * Drives the built gallery of interface parts in a real browser and checks what a user meets
 * there: focus, popups, tooltips, motion, scrolling and accessibility. One gallery server and one
 * browser serve the whole run, while each test opens a page of its own. That page is kept in a
 * variable which the helpers read, so a test has to call open() before it finds, presses or
 * measures anything. Most checks press real keys or move the real mouse, then read the result back
 * from the document.
 */
import { findBrowser } from "@retrovane/chromium-shell/find-browser";
import type { Browser, ElementHandle, Page } from "puppeteer-core";
import puppeteer from "puppeteer-core";
import { afterAll, afterEach, beforeAll, describe, expect, test } from "vitest";
import { serveBuiltGallery } from "../../scripts/built-gallery.ts";
import { longestWaitMs } from "../longest-wait.ts";
import { findAccessibilityFaults } from "./accessibility.ts";
import { waitUntil } from "./playing.ts";

let gallery: Awaited<ReturnType<typeof serveBuiltGallery>>;
let browser: Browser;
/**
 * Replaced by each open() and closed after each test, so tests of this file can't run side by
 * side.
 */
let page: Page;

beforeAll(async () => {
  const executablePath = findBrowser();
  if (!executablePath) throw new Error("These tests need Chromium, Chrome or Edge.");
  gallery = await serveBuiltGallery();
  // Chromium refuses to start its sandbox as root, which is usual in containers. Windows has no
  // getuid, hence the optional call.
  browser = await puppeteer.launch({
    executablePath,
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
    timeout: longestWaitMs,
  });
});

// Either may be unset here if the setup failed halfway, and the cleanup must not hide that first
// error with one of its own.
afterAll(async () => {
  await browser?.close();
  await gallery?.close();
});

afterEach(() => page.close());

async function open(screen = "", reducedMotion = false): Promise<void> {
  page = await browser.newPage();
  page.setDefaultTimeout(longestWaitMs);
  await page.setViewport({ width: 1080, height: 720 });
  // Set before the page loads, so that its first render already follows the wanted motion.
  await page.emulateMediaFeatures([
    { name: "prefers-reduced-motion", value: reducedMotion ? "reduce" : "no-preference" },
  ]);
  await page.goto(`${gallery.url}#${screen}`);
  // Text measured before its fonts have arrived could still change its size. The empty callback
  // keeps the font set, which can't be sent out of the page, from being the result.
  await page.evaluate(() => document.fonts.ready.then(() => {}));
}

/**
 * Waits until the element is there or the page's timeout has passed, so a call whose result goes
 * unused is itself a check that something has appeared.
 */
async function find(selector: string): Promise<ElementHandle> {
  return (await page.locator(selector).waitHandle()) as ElementHandle;
}

async function press(...keys: Parameters<Page["keyboard"]["press"]>[0][]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/**
 * Prefers the label to the visible text. With nothing focused, $eval throws, so a lost focus fails
 * the test.
 */
function focusedName(): Promise<string> {
  return page.$eval(
    ":focus",
    (element) => element.getAttribute("aria-label") ?? element.textContent,
  );
}

/**
 * The focus stays on the control while a list is open, and aria-activedescendant names the
 * highlighted row. If it names no element, the result is undefined.
 */
function highlightedOption(): Promise<string | undefined> {
  return page.$eval(":focus", (element) => {
    const id = element.getAttribute("aria-activedescendant") ?? "";
    return document.getElementById(id)?.textContent;
  });
}

/** Whether the middle of an element can be clicked, or lies under something else. */
function isOnTop(element: ElementHandle): Promise<boolean> {
  return element.evaluate((node) => {
    const box = node.getBoundingClientRect();
    // Both calls reckon from the window's corner: a box at 100, 20 that is 40 wide and 10 high is
    // probed at 120, 25. A middle outside the window gives null, which counts as covered.
    const top = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2);
    // An icon or text within the element counts as the element itself.
    return node.contains(top);
  });
}

describe("by keyboard alone", () => {
  test("every stop on the way through the controls shows that it has the focus", async () => {
    await open("", true);
    // The focus may be shown by the element, its parent or its form, so the shadows of all three
    // are compared. Without a parent or form the element stands in for it.
    const shadows = (stop: ElementHandle) =>
      stop.evaluate((element) => {
        const around = [
          element,
          element.parentElement ?? element,
          element.closest("form") ?? element,
        ];
        // A shadow still fading in or out would give a value from the middle of its way, so
        // running animations are brought to their end first.
        for (const each of around) for (const fade of each.getAnimations()) fade.finish();
        return around.map((each) => getComputedStyle(each).boxShadow).join();
      });

    // Only the place to start from: the first stop that is checked is the one after it.
    await (await find("section[id='Controls'] button")).focus();
    const unseen: string[] = [];
    for (let count = 0; count < 80; count++) {
      await press("Tab");
      const stop = (await page.$(":focus")) as ElementHandle;
      const focused = await shadows(stop);
      // The same stop is read with and without the focus. Equal shadows mean that nothing showed
      // it, and the stop is noted, so that one run names every such stop it met.
      await stop.evaluate((element) => (element as HTMLElement).blur());
      if ((await shadows(stop)) === focused) {
        unseen.push(await stop.evaluate((element) => element.outerHTML.slice(0, 200)));
      }
      // Gives back what the blur took, so that the next Tab goes on from this stop.
      await stop.focus();
    }
    expect(unseen).toEqual([]);
  });

  test("a running game shows its focus above the picture", async () => {
    await open("", true);
    const game = await find("[aria-label='Running game']");
    await game.scrollIntoView();
    const { x, y, width } = (await game.boundingBox()) ?? { x: 0, y: 0, width: 0 };
    // A strip of 4 by 2 pixels at the middle of the upper edge, just inside the picture. Rounding
    // up keeps it there: from 100.4 it starts at 101.
    const edge = { x: x + width / 2, y: Math.ceil(y), width: 4, height: 2 };
    const before = await page.screenshot({ clip: edge });
    await game.focus();
    // A key that neither types nor moves the focus, so that the page counts as used by keyboard
    // when the second picture is taken.
    await press("Shift");
    expect(await page.screenshot({ clip: edge })).not.toEqual(before);
  });

  test("a popover's content follows its trigger, and closing leads back to it", async () => {
    await open();
    await (await find("section[id='Popups'] [aria-haspopup='dialog']")).focus();
    await press("Enter", "Tab");
    expect(await focusedName()).toContain("Export");
    await press("Tab", "Tab", "Tab");
    expect(await focusedName()).toBe("bottom-end");
    // Opens this one, goes into its content and closes it from there, so the same name afterwards
    // means that the focus came back.
    await press("Enter", "Tab", "Escape");
    expect(await focusedName()).toBe("bottom-end");
  });

  test("a dialog takes the focus, shares it with the title bar only, and gives it back", async () => {
    await open();
    const button = await find("section[id='Popups'] ::-p-text(Open dialog)");
    await button.focus();
    await press("Enter");
    await find("[role='dialog'][aria-modal='true']");
    await press("Tab");
    expect(await focusedName()).toBe("Learn more");
    // Learn more and three further stops belong to the dialog, so the fourth Tab reaches the title
    // bar. Its three stops lead round to Learn more again, seven steps in all.
    await press("Tab", "Tab", "Tab", "Tab");
    expect(await focusedName()).toBe("Minimize window");
    await press("Tab", "Tab", "Tab");
    expect(await focusedName()).toBe("Learn more");
    await page.keyboard.down("Shift");
    // The same circle backwards: three stops of the title bar, then the dialog's last one.
    await press("Tab", "Tab", "Tab", "Tab");
    await page.keyboard.up("Shift");
    expect(await focusedName()).toContain("Choose folder");
    await press("Escape");
    expect(await focusedName()).toBe("Open dialog");
  });

  test("a dialog's text is reached when it is too long to be seen whole", async () => {
    await open();
    await page.locator("::-p-text(Open notice)").click();
    // Made small only after the notice is open, so that its text has to scroll. The next Tab must
    // then reach the text itself, or keys could not scroll it.
    await page.setViewport({ width: 300, height: 180 });
    await press("Tab");
    expect(await focusedName()).toContain("This takes a moment");
  });

  test("a card's play button is reached behind its card", async () => {
    await open("library");
    await (await find("[aria-label='Play Lantern Hollow']")).focus();
    await press("Tab");
    expect(await focusedName()).toBe("Play");
    await press("Enter");
    await find("[role='status'] ::-p-text(Starting Lantern Hollow)");
  });
});

describe("Select", () => {
  test("takes letters, arrows, Home and End, and passes over disabled options", async () => {
    await open();
    await (await find("[aria-label='System, md']")).focus();
    await press("Enter");
    expect(await highlightedOption()).toBe("Game Boy Advance");
    await press("n");
    expect(await highlightedOption()).toBe("Nintendo 64");
    await press("ArrowDown");
    expect(await highlightedOption()).toBe("Saturn");
    // From the last option one more step down wraps round to the first, Game Boy.
    await press("End", "ArrowDown");
    expect(await highlightedOption()).toBe("Game Boy");
    // Home goes to the first option and ArrowUp from there wraps to the last, Super Nintendo,
    // which Enter then chooses.
    await press("End", "Home", "ArrowUp", "Enter");
    expect(await focusedName()).toBe("System, md");
    expect(await page.$eval("[aria-label='System, md']", (trigger) => trigger.textContent)).toBe(
      "Super Nintendo",
    );
  });

  test("opens upwards near the window's lower edge, and above a dialog", async () => {
    await open("settings", true);
    const trigger = await find("[role='dialog'] [role='combobox']");
    // Puts the trigger at the lower edge, where a list has no room below it.
    await trigger.evaluate((node) => node.scrollIntoView({ block: "end" }));
    await trigger.focus();
    await press("Enter");
    const option = await find("[role='option'][aria-selected='false']");
    const [listBottom, triggerTop] = await Promise.all([
      page.$eval("[role='listbox']", (list) => list.getBoundingClientRect().bottom),
      trigger.evaluate((node) => node.getBoundingClientRect().top),
    ]);
    expect(listBottom).toBeLessThan(triggerTop);
    expect(await isOnTop(option)).toBe(true);
  });

  test("can be used inside a popover without closing it", async () => {
    await open();
    await (await find("section[id='Popups'] [aria-haspopup='dialog']")).click();
    await (await find("[role='dialog'] [role='combobox']")).click();
    await page.locator("[role='option'] ::-p-text(Saturn)").click();
    // Looked up inside the popover, so it fails both if the choice didn't arrive and if the
    // popover closed.
    await find("[role='dialog'] [role='combobox'] ::-p-text(Saturn)");
  });
});

test.each(["System, md", "Find a game"])(
  "a press on a row that can't be chosen leaves the list of '%s' open, and its keys working",
  async (name) => {
    await open("", true);
    // Goes by the accessible name, which serves the select and the search field alike.
    await (await find(`aria/${name}`)).click();
    const { x, y } = await (await find("[role='option']:disabled")).clickablePoint();
    // Pressed at a bare position, as a user would, because a locator's click would wait for the
    // row to become enabled. The arrow key afterwards works only if the press left the focus where
    // it was.
    await page.mouse.click(x, y);
    await press("ArrowDown");
    expect(await highlightedOption()).toBeTruthy();
  },
);

test("a popover as wide as its content ends where its trigger ends", async () => {
  await open("", true);
  const trigger = await find("aria/content-wide");
  await trigger.click();
  const panel = await find("[role='dialog']");
  const right = (element: ElementHandle) =>
    element.evaluate((node) => Math.round((node as Element).getBoundingClientRect().right));
  // Polled, as the panel may be found before it has its final place.
  await expect.poll(() => right(panel)).toBe(await right(trigger));
});

test("a tooltip stands beside its control, also in a part of the page that has been moved", async () => {
  await open("", true);
  const control = await find("[aria-label='Help, top']");
  await control.evaluate((node) => {
    const bar = node.parentElement?.parentElement as HTMLElement;
    // A translated element becomes the frame for fixed elements inside it. A tooltip placed by
    // window coordinates alone would then be off by the position of this bar.
    Object.assign(bar.style, { translate: "10px", width: "max-content" });
  });
  await control.hover();
  const [tip, box] = await Promise.all([
    (await find("[role='tooltip']")).boundingBox(),
    control.boundingBox(),
  ]);
  // The tooltip's lower edge has to lie above the control's upper edge. Without a tooltip the
  // value is null, which toBeLessThan rejects.
  expect(tip && tip.y + tip.height).toBeLessThan(box?.y ?? 0);
});

test("a tooltip shows with the focus, but not when the focus only comes back from a dialog", async () => {
  await open("", true);
  const button = await find("section[id='Popups'] ::-p-text(Open dialog)");
  // The tooltip is the button's next sibling and is in the document even while hidden, so its
  // display is read instead of its presence.
  const isShown = () =>
    button.evaluate((node) => getComputedStyle(node.nextElementSibling as Element).display);
  await button.focus();
  await press("Shift");
  expect(await isShown()).toBe("block");
  await press("Enter");
  await find("[role='dialog'][aria-modal='true']");
  await press("Escape");
  expect(await focusedName()).toBe("Open dialog");
  expect(await isShown()).toBe("none");
  // Leaving and coming back by keyboard shows it again, so only the return from the dialog holds
  // it back.
  await press("Tab");
  await page.keyboard.down("Shift");
  await press("Tab");
  await page.keyboard.up("Shift");
  expect(await isShown()).toBe("block");
});

test("a chat whose bar is closed while it sends takes the next message at once", async () => {
  await open("lobby");
  await (await find("[aria-label='Type a message...']")).focus();
  await page.keyboard.type("Hello");
  await press("Enter");
  await find("::-p-text(Hello)");
  // The field isn't focused again, so these letters arrive only if sending left the focus in it.
  await page.keyboard.type("Ready?");
  await press("Enter");
  await find("::-p-text(Ready?)");
});

test("what waits for a game's picture can be clicked", async () => {
  await open();
  await page.locator("[aria-label='Waiting game'] button").click();
  await find("::-p-text(Emulation paused)");
});

test("a long choice leaves room for the name of its setting", async () => {
  await open("settings");
  const widths = await page.$eval("[role='dialog'] [role='combobox']", (trigger) => {
    const value = trigger.firstElementChild as HTMLElement;
    // 44 characters nine times over, 396 in all, written straight into the trigger, so that no
    // such device is needed.
    value.textContent = "Speakers (High Definition Audio Controller) ".repeat(9);
    // The nearest block around the trigger with two blocks side by side as children, which hold
    // the name and the choice.
    const row = trigger.closest("[role='dialog'] div:has(> div + div)") as HTMLElement;
    return [...row.children].map((part) => part.clientWidth / row.clientWidth);
  });
  // The name comes first: in a row 600 pixels wide it must keep more than 150.
  expect(widths[0]).toBeGreaterThan(0.25);
});

test("search passes over disabled rows, keeps the highlighted one in view, and Enter chooses it", async () => {
  await open();
  await (await find("[aria-label='Find a game']")).focus();
  await press("ArrowDown");
  expect(await highlightedOption()).toContain("Star Orchard");
  await press("ArrowUp", "ArrowUp");
  expect(await highlightedOption()).toContain("Signal Peak");
  // A row scrolled out of its list would have something else at its middle.
  expect(await isOnTop(await find("[role='option'][aria-selected='true']"))).toBe(true);
  await press("Enter");
  expect(await page.$eval("[aria-label='Chosen game']", (output) => output.textContent)).toBe(
    "Signal Peak",
  );
});

test("the title bar stays usable while a notice that can't be closed is open", async () => {
  await open();
  await page.locator("::-p-text(Open notice)").click();
  await find("[role='dialog']");
  expect(await isOnTop(await find("[aria-label='Minimize window']"))).toBe(true);
  // The contrast to the line before: the notice does cover the rest of the window, and spares the
  // title bar alone.
  expect(await isOnTop(await find("aside button"))).toBe(false);
});

test.each([
  { attribute: "aria-checked", state: "a switch that is on", selector: "[role='switch']" },
  { attribute: "aria-pressed", state: "a chosen filter", selector: "main [aria-pressed]" },
  { attribute: "aria-current", state: "the current page", selector: "aside [aria-current]" },
])("$state can be told also where the system forces its colours", async (it) => {
  await open(it.attribute === "aria-checked" ? "settings" : "library", true);
  const session = await page.createCDPSession();
  const features = [{ name: "forced-colors", value: "active" }];
  // Sent over the DevTools protocol, as Puppeteer's emulateMediaFeatures doesn't accept this
  // feature.
  await session.send("Emulation.setEmulatedMedia", { features });
  const control = await find(it.selector);
  const before = await control.screenshot();
  await control.evaluate((element, attribute) => {
    // A missing attribute or "false" is off, and other values such as "true" or "page" are on.
    // Only the attribute is turned over, so the two pictures differ only if its styling survives
    // the forced colours.
    const isOn = !["false", null].includes(element.getAttribute(attribute));
    element.setAttribute(attribute, isOn ? "false" : "true");
  }, it.attribute);
  expect(await control.screenshot()).not.toEqual(before);
});

test.each([
  { reducedMotion: false, slides: true },
  { reducedMotion: true, slides: false },
])(
  "with reduced motion $reducedMotion, popups slide: $slides",
  async ({ reducedMotion, slides }) => {
    await open("", reducedMotion);
    const tools = await page.createCDPSession();
    await tools.send("Animation.enable");
    const setSpeed = (playbackRate: number) =>
      tools.send("Animation.setPlaybackRate", { playbackRate });
    for (const name of ["System, md", "Find a game", "bottom-start", "Open dialog"]) {
      await setSpeed(0.01); // a busy machine must not be too late for it
      // Opening and looking happen in one call within the page, so no round trip lies between them
      // in which a short animation could end.
      const movesFor = await page.$$eval(
        "button, input",
        async (controls, wanted) => {
          const control = controls.find(
            (element) => (element.getAttribute("aria-label") ?? element.textContent) === wanted,
          );
          if (!control) throw new Error(`There is no control "${wanted}".`);
          control.scrollIntoView({ block: "center" });
          // A search field opens its list on focus, the other controls on a click.
          if (control.matches("input")) control.focus();
          else control.click();
          let popup: Element | null = null;
          while (!popup) {
            await new Promise(requestAnimationFrame);
            popup = document.querySelector("[role='listbox'], [role='dialog']");
          }
          const moves = document.getAnimations().filter(({ effect }) => {
            const { target } = effect as KeyframeEffect;
            // The animated element may be the popup, something around it or something inside it.
            // Other animations on the page don't count.
            const isPopup = target?.contains(popup) || popup?.contains(target);
            const frames = (effect as KeyframeEffect).getKeyframes();
            return isPopup && frames.some((frame) => "transform" in frame || "translate" in frame);
          });
          // The duration is the declared one, whatever the playback rate: 200 ms is still 200 at a
          // hundredth of the speed. The 0 stands for no movement, as Math.max of nothing is
          // -Infinity.
          return Math.max(0, ...moves.map(({ effect }) => Number(effect?.getTiming().duration)));
        },
        name,
      );
      // What lasts shorter than a picture is a jump.
      expect(movesFor > 16, `${name} moves for ${movesFor} ms`).toBe(slides);
      await setSpeed(1);
      await press("Escape");
      // The next round would otherwise take the popup that is still closing for its own.
      await page.waitForSelector("[role='listbox'], [role='dialog']", { hidden: true });
    }
  },
);

describe("the wheel", () => {
  test("glides to its target and rests there", async () => {
    await open();
    // The array stays in the page, where the listener goes on filling it. Each jsonValue() fetches
    // a copy of what it holds by then.
    const positions = await (await find("main")).evaluateHandle((main) => {
      const passed: number[] = [];
      main.addEventListener("scroll", () => passed.push(main.scrollTop));
      return passed;
    });
    // The wheel turns whatever lies under the pointer, so that must be over the list first.
    await page.mouse.move(600, 400);
    await page.mouse.wheel({ deltaY: 300 });
    await expect.poll(async () => (await positions.jsonValue()).at(-1)).toBe(300);
    // A jump would report 300 as its first position, a glide something on the way there.
    expect((await positions.jsonValue())[0]).toBeLessThan(300);
  });

  test("over a text field, or with reduced motion, is the browser's own", async () => {
    await open("", true);
    const cancelled = () =>
      page.$$eval("main, input[type='search']", ([main, input]) => {
        const options = { bubbles: true, cancelable: true, deltaY: 90 };
        // dispatchEvent gives false once a listener has called preventDefault, so true here means
        // that the page scrolls by itself. That works only with a cancelable event.
        return [main as Element, input as Element].map(
          (element) => !element.dispatchEvent(new WheelEvent("wheel", options)),
        );
      });
    expect(await cancelled()).toEqual([false, false]);
    // Changed on the open page, so the setting has to be followed without loading anew.
    await page.emulateMediaFeatures([{ name: "prefers-reduced-motion", value: "no-preference" }]);
    expect(await cancelled()).toEqual([true, false]);
  });
});

test("of 10,000 games only those near the window are drawn, and the focused one", async () => {
  await open("ten-thousand-games");
  const drawn = () => page.$$eval("main [role='button']", (cards) => cards.length);
  expect(await drawn()).toBeLessThan(100);
  await (await find("[role='button']")).focus();
  await page.$eval("main", (main) => main.scrollTo(0, main.scrollHeight));
  await find("main [role='button'] ::-p-text(Winter Relay 99)");
  expect(await drawn()).toBeLessThan(100);
  // The focused card is far above the window by now. Had it been taken out of the document, the
  // focus would be lost and Tab would not go on from there.
  await press("Tab", "Tab", "Tab");
  expect(await page.$eval(":focus", (card) => card.textContent)).toContain("Blue Courier 10");
});

test("a card's open menu lives on when its card scrolls far away", async () => {
  await open("ten-thousand-games", true);
  await (await find("[role='button']")).hover();
  await (await find("[aria-label^='Open ROM actions']")).click();
  await find("[role='dialog']");
  // A focused card stays drawn anyway, so the focus is taken away to leave the open menu as the
  // only reason to keep it.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.$eval("main", (main) => main.scrollTo(0, main.scrollHeight / 2));
  await find("main [role='button'] ::-p-text(Moss Kingdom 9)");
  await page.$eval("main", (main) => main.scrollTo(0, main.scrollHeight));
  await find("main [role='button'] ::-p-text(Winter Relay 99)");
  // Asked without waiting, after both leaps have been drawn: the menu must still be there, and
  // only once.
  expect(await page.$$("[role='dialog']")).toHaveLength(1);
  await press("Escape");
  await page.waitForSelector("[role='dialog']", { hidden: true });
});

test("a long list that gets shorter while its end is in view shows its new end", async () => {
  await open("ten-thousand-games");
  await page.$eval("main", (main) => main.scrollTo(0, main.scrollHeight));
  await find("main [role='button'] ::-p-text(Winter Relay 99)");
  await page.$eval("aside [title='Game Boy Advance']", (filter) => (filter as HTMLElement).click());
  // If the old scroll position outlived the shorter list, the window would show emptiness. One
  // card wholly inside it proves otherwise.
  await waitUntil(page, () =>
    [...document.querySelectorAll("main [role='button']")].some((card) => {
      const { bottom, top } = card.getBoundingClientRect();
      return top > 0 && bottom < window.innerHeight;
    }),
  );
});

describe("an accessibility check finds nothing serious", () => {
  const check = async () => expect(await findAccessibilityFaults(page)).toEqual([]);

  test.each(["", "library", "settings", "lobby", "pause-menu"])(
    "on screen '%s'",
    async (screen) => {
      await open(screen);
      await check();
    },
  );

  test.each([
    "System, md",
    "Find a game",
    "Slow search",
    "Vain search",
    "bottom-start",
    "Open dialog",
  ])("with '%s' opened", async (name) => {
    await open("", true);
    await (await find(`aria/${name}`)).focus();
    // Fields with "search" or "game" in their name open on focus, while the others need Enter.
    if (!name.includes("search") && !name.includes("game")) await press("Enter");
    // A search may answer with a status line in place of a list, so that counts as opened too.
    await find("[role='listbox'], [role='dialog'], [id][role='status']");
    await check();
  });
});
