/*
 * Fills a table of named deeds that read, describe, point at and work the page, and publishes it
 * as vexoraDeeds on globalThis. Each deed in it runs inside guarded, which turns a result into ok:
 * true with its fields and a thrown problem into ok: false with an error code. Some work goes in
 * stages through the shared aimed: aim keeps the deed, its arguments and its control, reach rests
 * the mouse there for a click, and doAimed carries it out on that same control. readText and reach
 * share readUpTo, so that what came up in between is told once. Listeners set up once per document
 * keep the user's own input apart from scripted events.
 */
import type { Press } from '#rules/pages/press'
import { safely } from '#rules/text'
import { addedTo, longTextIn } from '../../server/live-view/act/add-to-text'
import { buttonOf, nameOf } from '../../server/live-view/act/sent-by-enter'
import { coverSecrets, keepSecrets } from '../../server/live-view/as-whom/keep-secrets'
import { openUnsaid } from '../../server/live-view/as-whom/unsaid'
import { coverAgain, uncover } from '../../server/live-view/beside-question/lies-over'
import { aimAt, backToPlace, isOverPage, partAround } from '../../server/live-view/beside-question/part-around'
import { findPartsToSet, showPartToSet } from '../../server/live-view/beside-question/parts-to-set'
import type { PartHere } from '../../server/live-view/beside-question/picture-of-part'
import { pushAside } from '../../server/live-view/beside-question/push-aside'
import {
  type Apart,
  byHand,
  noteStep,
  type StepToNote,
  stepsOutOfSight,
} from '../../server/live-view/beside-question/steps-out-of-sight'
import { settableParts } from '../../server/live-view/beside-question/what-can-be-set'
import { drawnBeside, withNewPrice, withSigns } from '../../server/live-view/gate/said-lines'
import {
  around,
  isGuide,
  isNoLink,
  isOutOfSight,
  isPictured,
  paintedNear,
  readOn,
} from '../../server/live-view/seen/around'
import { placeOf } from '../../server/live-view/seen/drawn-looks'
import type { LookedElement } from '../../server/live-view/seen/read-page'
import { linesHere } from '../../server/live-view/seen/walk-page'
import { bannersHere } from './banners-here'
import {
  find,
  findWhereItIs,
  type Given,
  looking,
  lookNow,
  most,
  noteShown,
  Refusal,
  reading,
  shownSoFar,
} from './find-here'
import {
  add,
  fieldIn,
  fileOf,
  focused,
  hovering,
  key,
  mouse,
  moved,
  press,
  scrollInSteps,
  submit,
  text,
  underKeys,
  write,
} from './press-here'
import { showUnderMouse } from './under-mouse'

/** Runs in the page, apart from its own scripts, and does there what a message asks for. */

/** Of what this document has shown, so much was read for the latest deed. */
let readUpTo = 0

/** What is done once somebody has read what comes of it. */
let aimed: { deed: string; given: Given; control: HTMLElement | null } | null = null

/** When the user has clicked or typed here last. What is done for Vexora comes from scripts, and never counts. */
let userAt = 0

/**
 * Arguments come untyped, hence the Number and text around them. A deed fails by throwing: a
 * Refusal brings its own code, an ordinary Error comes out of guarded as action_failed.
 */
const deeds: Record<string, (given: Given) => object | Promise<object>> = {
  async readText({ maxChars, maxElements, includeText, includeFrames }) {
    const chars = Math.min(Number(maxChars ?? 20_000), most.chars)
    const {
      title,
      text,
      chars: textChars,
      headings,
      walls,
      elements,
      total,
      status,
    } = lookNow(chars, Number(maxElements ?? most.elements))
    // Two readings may fall in the same millisecond, so a random part between 0 and 1 keeps their
    // versions apart. The state deed hands out the same version until the next reading.
    reading.last = { version: Date.now() + Math.random(), elements }
    noteShown()
    // Nobody has read yet what comes up from now on, be it on the way to a control.
    readUpTo = shownSoFar.upTo()
    // The text can be left out, yet textChars and textTruncated are still sent: with 1200
    // characters there and 500 asked for, textTruncated is true.
    return {
      ...{
        url: location.href,
        title,
        text: includeText === false ? '' : text,
        textChars,
        textTruncated: textChars > chars,
      },
      ...{ status, headings, walls, elements, totalElements: total, elementsTruncated: total > elements.length },
      shown: shownSoFar.since(0).pages,
      links: elements.filter(({ href }) => href).map(({ text, href }) => ({ text, href })),
      ...(includeFrames === true && { images: await bannersHere() }),
      ...{ viewport: { w: innerWidth, h: innerHeight }, snapshotVersion: reading.last.version, userAt },
    }
  },
  // formDirty compares values with their defaults in inputs and text areas, so a box that was
  // ticked or a select that was changed leaves it false. Before the first reading there is no
  // snapshotVersion at all.
  state: () => ({
    ...{ url: location.href, readyState: document.readyState, scroll: { x: scrollX, y: scrollY } },
    focused: document.activeElement?.localName ?? '',
    formDirty: [...document.querySelectorAll<HTMLInputElement>('input, textarea')].some(
      (one) => one.value !== one.defaultValue,
    ),
    media: [...document.querySelectorAll('video, audio')].map((one) => ({
      playing: !(one as HTMLMediaElement).paused,
    })),
    ...(reading.last && { snapshotVersion: reading.last.version }),
  }),
  findInPage({ query, matchIndex }) {
    const words = text(query).toLowerCase()
    // Every line includes the empty string, so an empty query is made to match nothing instead of
    // everything.
    const lines = lookNow()
      .text.split('\n')
      .filter((line) => words && line.toLowerCase().includes(words))
    // Keeps the index within the matches: with 3 of them, 7 becomes 2 and -1 becomes 0. With none,
    // the upper end is -1, the outer max lifts it to 0, and context is empty.
    const place = Math.max(0, Math.min(Number(matchIndex ?? 0), lines.length - 1))
    return { matches: lines.length, matchIndex: place, context: lines[place]?.slice(0, 300) ?? '', url: location.href }
  },
  /** Another step begins. */
  describe(given) {
    // Dropped before anything is looked up, so even a description that fails leaves no control
    // from the step before for reach to hover over.
    aimed = null
    // Calls the function further down and not this method, because a method's name is no variable
    // inside its own body.
    return describe(given)
  },
  /** Of what is asked about. */
  partAround({ back, within }): PartHere {
    // The page may have rebuilt its controls since aim. One that has left the document counts as
    // none: isAimed is false and pressed is left out.
    const control = aimed?.control?.isConnected ? aimed.control : null
    const part = partAround(control, back === undefined ? null : Number(back))
    const own = boxOf(control)
    const inner = within as Box | undefined
    // A box given in within is measured from the inner corner of the aimed element, as inside a
    // frame. With own at 100, 50 and inner at 20, 10, pressed lies at 120, 60 and keeps inner's
    // width and height.
    const { x, y, w, h } = inner ? { ...inner, x: own.x + inner.x, y: own.y + inner.y } : own
    return {
      ...part,
      isAimed: control !== null,
      isOver: isOverPage(control),
      wide: innerWidth,
      high: innerHeight,
      ...(control && { pressed: { x, y, w, h } }),
    }
  },
  /** What is meant stands in that frame. */
  aimFrame({ place }) {
    // The number counts child windows, not elements, so the element is found by comparing windows
    // and not by its position in this list. Comparing them works for a frame of another site too.
    // The empty deed means reach will not hover.
    const frames = [...document.querySelectorAll<HTMLIFrameElement>('iframe, frame')]
    const control = frames.find((one) => one.contentWindow === window[Number(place)]) ?? null
    aimed = { deed: '', given: {}, control }
    return moved()
  },
  // With nothing aimed the answer is four zeros, not a failure.
  boxOfAimed() {
    const control = aimed?.control ?? null
    aimAt(control)
    return boxOf(control)
  },
  // A missing at goes on as null, since Number would make NaN of it.
  pushAside: ({ place, from, to, at }) => ({
    aside: pushAside(aimed?.control, [Number(place), Number(from), Number(to), typeof at === 'number' ? at : null]),
  }),
  // The wait for drawing is spent only if something was bared; otherwise the answer comes at once.
  async uncover({ from, to }) {
    const bare = uncover({ from: Number(from), to: Number(to) }, settableParts)
    if (bare) await untilDrawn()
    return { bare }
  },
  // Here and in backToPlace below, null from the helper is the good outcome.
  coverAgain: () => ({ isCovered: coverAgain() === null }),
  findPartsToSet: ({ between }) => ({
    places: findPartsToSet(between as Parameters<typeof findPartsToSet>[0], settableParts),
  }),
  showPartToSet: ({ place, head }) => ({ part: showPartToSet({ place: Number(place), head: Number(head) }) }),
  noteStep: ({ step }) => noteStep(step as StepToNote, settableParts),
  stepsOutOfSight: () => stepsOutOfSight(null, settableParts),
  backToPlace: () => ({ isBack: backToPlace() === null }),
  // Anything but a plain true lifts the cover. Only covering waits for the drawing, since a
  // picture taken too early would still show what is being covered.
  async coverSecrets({ isCovered }) {
    const isShown = coverSecrets(isCovered === true)
    if (isShown && isCovered) await untilDrawn()
    return { isShown }
  },
  /** With the control that is meant, whatever has moved until it is done. */
  aim({ deed, ...given }) {
    // aimedBy only decides whether the deed has a control of its own; find gives the one that is
    // kept. A scroll is kept with null and later runs from its arguments alone.
    aimed = { deed: text(deed), given, control: aimedBy({ deed, ...given }) && find(given) }
    return moved()
  },
  /** Some say what a press does only once the mouse rests there. */
  async reach() {
    const control = aimed?.deed === 'click' ? aimed.control : null
    if (control) mouse(control, hovering)
    await showUnderMouse(control)
    // Asked for before readUpTo moves on, or the lines that the hover brought up would be passed
    // over.
    const since = shownSoFar.linesSince(readUpTo)
    readUpTo = shownSoFar.upTo()
    return { ...moved(control !== null), since }
  },
  doAimed() {
    const { deed = '', given = {}, control = null } = aimed ?? {}
    // Events sent to a control outside the document would no longer reach the page, so this is
    // refused before the deed starts.
    if (control && !control.isConnected) throw new Refusal('bad_target', 'That is not on the page any more.')
    // The kept control is laid over the arguments, so the deed need not look for it again in a
    // page that may have moved. What the deed throws goes up to the guard around doAimed. aimed
    // stays set, so a second call does the deed again.
    return deeds[deed]!({ ...given, ...(control && { control }) })
  },
  click(given) {
    press(find(given))
    return moved()
  },
  hover(given) {
    mouse(find(given), hovering)
    return moved()
  },
  doubleClick(given) {
    // Looked up once, so that both presses meet the same element even if the first one changes the
    // page.
    const element = find(given)
    press(element)
    press(element)
    // Browsers make no dblclick out of scripted clicks, so it is sent by hand, with 2 as its click
    // count.
    mouse(element, ['dblclick'], { detail: 2 })
    return moved()
  },
  rightClick(given) {
    // Button 2 is the secondary one. It brings a contextmenu event and no click.
    mouse(find(given), ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'contextmenu'], { button: 2 })
    return moved()
  },
  async type(given) {
    // Here text is what to type, not what to look for, so it is taken out before find sees the
    // rest.
    const { text: words, ...where } = given
    const isPlaced = given.control || where.x !== undefined || where.selector !== undefined
    const field = await underKeys(isPlaced ? fieldIn(find(where)) : undefined)
    // Clearing first does not always wipe a long text: addedTo is asked whether the words are an
    // addition to it, and if it gives back a text, that is added and nothing is replaced. Setting
    // replaces skips the question.
    const isAdding = given.clearFirst === true && given.replaces !== true
    const added = isAdding ? addedTo(longTextIn(field), text(words)) : null
    if (added !== null) return { ...moved(), value: add(field, added) }
    // Words go behind what is there: "Hello " and "world" make "Hello world", or just "world" with
    // clearFirst. A select starts from nothing, because its current value with the words behind it
    // would name no option. Editable elements without a value give their text content.
    const before =
      given.clearFirst || field instanceof HTMLSelectElement
        ? ''
        : 'value' in field
          ? field.value
          : (field.textContent ?? '')
    const value = write(field, before + text(words))
    // Judged by what write gives back, not by what was asked, since a field may alter what is put
    // into it.
    return { ...moved(value.includes(text(words))), value }
  },
  fill(given) {
    const value = write(fieldIn(find(given)), text(given.value))
    return { ...moved(), value }
  },
  leap({ steps }) {
    // -1 goes back one page and 0 loads this one again. The browser moves later, so the answer
    // leaves from the old page.
    history.go(Number(steps))
    return moved()
  },
  submit(given) {
    const isPlaced = given.x !== undefined || given.selector !== undefined || given.text !== undefined
    // Without a place, a form is chosen only when the document has exactly one; with none or
    // several, null is passed on instead of a guess.
    submit(isPlaced ? find(given).closest('form') : document.forms.length === 1 ? document.forms[0] : null)
    return { url: location.href }
  },
  // A selector wins over dy and dx, and those win over a fixed position. There top goes before y,
  // and a direction not given stays where it is.
  async scroll({ x, y, top, selector, dy, dx }) {
    if (selector !== undefined) {
      const element = document.querySelector(text(selector))
      if (!element) throw new Refusal('scroll_target_missing', 'That part of the page is not there.')
      // A page's style may ask for smooth scrolling. Going there at once makes the scrollY in the
      // answer the final one.
      element.scrollIntoView({ behavior: 'instant' })
    } else if (dy !== undefined || dx !== undefined) await scrollInSteps(Number(dy ?? 0), Number(dx ?? 0))
    else scrollTo({ top: Number(top ?? y ?? scrollY), left: Number(x ?? scrollX), behavior: 'instant' })
    return { ...moved(), scrollY }
  },
  drag(given) {
    const from = find(given)
    // Found before any event is sent, as the page may rearrange itself once the drag begins. A
    // point outside the window has no element, so the body takes its place.
    const to = document.elementFromPoint(Number(given.toX), Number(given.toY)) ?? document.body
    const at = { clientX: Number(given.toX), clientY: Number(given.toY) }
    mouse(from, ['pointerdown', 'mousedown'])
    mouse(to, ['pointermove', 'mousemove', 'pointerup', 'mouseup'], at)
    // Some pages follow a drag by mouse events, others by drag events, so both kinds are sent. The
    // drag events share one DataTransfer, so what the page puts in at dragstart can be taken out
    // at drop.
    const dataTransfer = new DataTransfer()
    from.dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }))
    // The drop is sent whether or not the page accepted the dragover, unlike in a drag by hand.
    for (const kind of ['dragenter', 'dragover', 'drop'])
      to.dispatchEvent(new DragEvent(kind, { bubbles: true, cancelable: true, dataTransfer, ...at }))
    from.dispatchEvent(new DragEvent('dragend', { bubbles: true, dataTransfer }))
    return moved()
  },
  dropFile(given) {
    const element = find(given)
    const carried = fileOf(given)
    const field = element.matches('input[type=file]') ? element : element.querySelector('input[type=file]')
    if (field) {
      ;(field as HTMLInputElement).files = carried.files
      // Setting files from a script raises no event, so the page would not notice the file without
      // these two.
      field.dispatchEvent(new Event('input', { bubbles: true }))
      field.dispatchEvent(new Event('change', { bubbles: true }))
    } else
      for (const kind of ['dragenter', 'dragover', 'drop'])
        element.dispatchEvent(new DragEvent(kind, { bubbles: true, cancelable: true, dataTransfer: carried }))
    return {}
  },
  selectOption(given) {
    write(fieldIn(find(given)), text(given.option))
    return moved()
  },
  toggle(given) {
    const box = fieldIn(find(given)) as HTMLInputElement
    // Worked out before the press, which changes box.checked. Without a wish it is the opposite of
    // what stands now.
    const wanted = given.checked ?? !box.checked
    // Pressed and not simply set, so that the page's own handlers run. A box that is already as
    // wanted is left alone and counts as done.
    if (box.checked !== wanted) press(box)
    return moved(box.checked === wanted)
  },
  key,
  /** Asked again and again by the one who waits. */
  waitFor({ selector, text: words }) {
    // A selector wins over words, and being in the document is enough, even if hidden. Unlike in
    // findInPage, capitals matter here.
    const isThere =
      selector !== undefined ? document.querySelector(text(selector)) : lookNow().text.includes(text(words))
    return { found: Boolean(isThere), url: location.href }
  },
  // Start times count from the page's timeOrigin. Adding it makes them comparable with Date.now():
  // 1,000,000 and 250 give 1,000,250. Only strictly later entries pass, so handing back the last
  // at does not bring that entry again. The entries come in order of start, so slicing from the
  // end keeps the newest.
  network: ({ since, limit }) => ({
    entries: performance
      .getEntriesByType('resource')
      .map(({ name, startTime, duration }) => ({ url: name, at: performance.timeOrigin + startTime, duration }))
      .filter(({ at }) => at > Number(since ?? 0))
      .slice(-Number(limit ?? 100)),
    url: location.href,
  }),
}

/** Else a picture would show what stood there before. Of a tab that nobody sees, Chrome draws nothing. */
const untilDrawn = () =>
  new Promise<unknown>((goOn) => {
    // Whichever timer ends first settles the promise, and the other then does nothing. This one
    // ends the wait where no frame ever comes.
    setTimeout(goOn, longestDrawing)
    // A frame callback runs before its frame is drawn, so only the second one shows that the first
    // frame has been through. The short pause after it leaves time for the rest.
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(goOn, drawing)))
  })
/** In milliseconds. */
const [drawing, longestDrawing] = [30, 400]

interface Box {
  x: number
  y: number
  w: number
  h: number
}
/**
 * The corner is moved in by the border, to where a frame's own page begins: a left edge at 100
 * with a border of 2 gives x 102. Width and height stay those of the whole element, and null gives
 * zeros.
 */
function boxOf(one: Element | null): Box {
  const { x = 0, y = 0, width: w = 0, height: h = 0 } = one?.getBoundingClientRect() ?? {}
  return { x: x + (one?.clientLeft ?? 0), y: y + (one?.clientTop ?? 0), w, h }
}

/**
 * isGuide is left out where nothing is pressed. isNoLink, isPictured and isFurtherOn are sent only
 * when true, so their absence means no.
 */
export type Seen = Pick<Press, 'around' | 'page'> &
  Partial<
    Pick<
      Press,
      | 'label'
      | 'isGuide'
      | 'isNoLink'
      | 'isOnNothing'
      | 'painted'
      | 'shown'
      | 'place'
      | 'isPictured'
      | 'isFurtherOn'
      | 'form'
    >
  >

/** What stands around a control, for whoever judges what a press there sends. */
function describe(given: Given): Seen {
  const isPlaced = given.x !== undefined || given.selector !== undefined || given.text !== undefined
  // The page may take reading on for a deed, so that waits until its gate is shut.
  const aimed = isPlaced ? findWhereItIs(given) : given.isKey ? focused() : null
  // Enter in a field may press a button elsewhere, and then that button is what must be judged. If
  // it cannot be seen, the field is described in its place, though isPressed still holds.
  const button = given.isEnter && aimed ? buttonOf(aimed, false) : null
  const control = button?.checkVisibility() ? button : aimed
  const { text: said, headings, elements } = lookNow()
  // Typing into a field that was pointed out is no press, but an Enter that has a button is.
  const isPressed = (isPlaced && !given.isTyping) || button !== null
  const near = control ? paintedNear(control) : ''
  const place = control ? placeOf(control) : undefined
  const shown = linesHere(place).join('\n')
  const text = withSigns(said, shown)
  const painted = drawnBeside(text, shown)
  // A label is given only for keys and Enter: the button's words or else its name, or the words on
  // the control that has the keys.
  const label = button ? labelOf(button) || nameOf(button) : given.isKey && control ? labelOf(control) : ''
  const box = control?.getBoundingClientRect()
  // The elements read carry places, not nodes, so the control is known again by its centre, within
  // 2 pixels. A box at 100, 40 that is 80 wide and 20 high has its centre at 140, 50: an element
  // at 141, 50 is it, one at 143, 50 is not.
  const isIt = ({ x, y }: LookedElement) =>
    box !== undefined && Math.hypot(x - box.x - box.width / 2, y - box.y - box.height / 2) < 2
  const form = isPressed ? elements.find(isIt)?.form : ''
  return {
    ...{
      around: isPressed ? withNewPrice(around(control!)) : '',
      page: { url: location.href, title: document.title, text, painted, headings, elements },
    },
    ...(isPressed && { isGuide: isGuide(control!) }),
    ...(given.isKey === true && !control && { isOnNothing: true }),
    ...(label && { label }),
    ...(form && { form }),
    ...(near && { painted: near }),
    ...{ shown, ...(place && { place }) },
    ...(control && isNoLink(control) && { isNoLink: true }),
    ...(control && isPictured(control) && { isPictured: true }),
    ...(control && isOutOfSight(control) && { isFurtherOn: true }),
  }
}

/** Null for what is done to the page as a whole, or to the field that has the keys. */
function aimedBy({ deed, ...given }: Given): HTMLElement | null {
  // Text points to a control only for a click; for typing it is the words themselves. The x and y
  // of a scroll are a position of the page, so a scroll has no control.
  const isPlaced =
    given.x !== undefined || given.selector !== undefined || (deed === 'click' && given.text !== undefined)
  return isPlaced && deed !== 'scroll' ? findWhereItIs(given) : null
}

/** What stands on the button or link that has the keys. */
const labelOf = (element: HTMLElement): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden in a control is no part of its label.
  (element.closest<HTMLElement>('a, button, [role=button], summary')?.innerText ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 200)

export type PageDeeds = { [name: string]: (given: object) => Promise<object> }

/** What the user types into a field for passwords, wherever it turns up afterwards. */
const unsaid = openUnsaid()

/** As long as nobody works there, what the user does is nobody's business, and their computer has no more to do for it. */
let isWorkedIn = true
/**
 * Every call wakes the page again after vexoraLookAway. The result goes through unsaid.strike
 * before it leaves.
 */
const guarded = (deed: (given: Given) => object) => async (given: object) => {
  isWorkedIn = true
  looking.goOn()
  try {
    return { ok: true, ...unsaid.strike(await deed(given as Given)) }
  } catch (problem) {
    // An ordinary Error has neither field, so it gets the general code and its own words as
    // detail.
    const { error = 'action_failed', detail = String(problem) } = problem as Partial<Refusal>
    return { ok: false, error, detail }
  }
}

// A second time it would forget what was read.
const page = globalThis as {
  vexoraDeeds?: PageDeeds
  vexoraLookAway?: () => void
  vexoraSecret?: typeof unsaid.follow
}
if (!page.vexoraDeeds) {
  page.vexoraSecret = unsaid.follow
  keepSecrets('vexoraSecret')
  page.vexoraDeeds = {
    ...Object.fromEntries(Object.entries(deeds).map(([name, deed]) => [name, guarded(deed)])),
    // Standing after the spread, this replaces the plain guarded aim. It first brings the control
    // into sight, in three goes at most, and notes what passes on the way, so reach can tell of
    // it.
    async aim(given) {
      // A failed search gives null here and is not reported yet: the guarded aim below searches
      // again and turns the failure into an answer.
      const control = safely(() => aimedBy(given as Given), null)
      // A busy computer may get only a part of the way each time.
      for (let left = 3; control && isOutOfSight(control) && left > 0; left -= 1)
        shownSoFar.notePassing(location.href, (await readOn(control)).passed)
      return guarded(deeds.aim!)({ ...given, ...(control && { control }) })
    },
  }
  const note = ({ isTrusted }: Event) => {
    if (isTrusted) userAt = Date.now()
  }
  // Caught at the window on the way down, before a handler deeper in the page can stop the event.
  addEventListener('pointerdown', note, { capture: true })
  const letPass = ({ isTrusted }: Event) => {
    if (!isTrusted || !isWorkedIn) return
    const noted = safely(() => noteStep(byHand, settableParts), null)
    // An earlier page may have been another document.
    if (noted) void safely(() => chrome.runtime.sendMessage({ type: 'vexora-by-hand', noted }), undefined)
  }
  addEventListener('pointerdown', letPass, { capture: true })
  // Keys that lead to another tab leave this one alone.
  const noteKey = (event: KeyboardEvent) => {
    // Shift alone does not count, but a capital letter does, since its key is the letter.
    if (!event.ctrlKey && !event.metaKey && !event.altKey && event.key !== 'Shift') note(event)
  }
  addEventListener('keydown', noteKey, { capture: true })
  // The listeners stay, and userAt is still kept up to date; only the noting of steps and the
  // looking stop, until the next deed is asked for.
  page.vexoraLookAway = () => {
    isWorkedIn = false
    looking.end()
    delete (globalThis as Apart).vexoraSteps
  }
  // Starts before any deed is asked for, so that what shows up earlier is in the record too.
  looking.goOn()
  noteShown()
  // The next page knows nothing of it, and may be of another site.
  addEventListener('pagehide', () => {
    // The whole record from the start is sent, not just what lies past readUpTo.
    const { pages } = shownSoFar.since(0)
    void safely(() => chrome.runtime.sendMessage({ type: 'vexora-shown', pages, userAt }), undefined)
  })
}
