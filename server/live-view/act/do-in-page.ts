import { readFile } from 'node:fs/promises'
import { setTimeout as rest } from 'node:timers/promises'
import { Script } from 'node:vm'
import type { ElementHandle, JSHandle, Page } from 'playwright-core'
import type { Press } from '#rules/pages/press'
import { hostOf } from '#rules/pages/question-before-sending'
import { asHidden } from '#rules/pages/what-changed'
import { isRecord, listOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'
import type { PageElement, PageSnapshot } from '#rules/wire/live-view-routes'
import { signIn } from '../as-whom/sign-in'
import type { Login } from '../as-whom/vault'
import { type Deed, isCovered } from '../gate/press-read'
import { withNewPrice } from '../gate/said-lines'
import { netOf } from '../hold/all-requests'
import { inTime } from '../in-time'
import type { Parked } from '../parked'
import { Refusal } from '../refusal'
import { toldApart } from '../seen/apart'
import { drawnIn, takeDrawn } from '../seen/drawn-page'
import { addressOf, findAgain, findByWords, takeSnapshot } from '../seen/snapshot'
import type { Size, Tab } from '../tab'
import type { Session, Worker } from '../worker'
import { aim, aimAgain, press, type Shown, untilUncovered, wordsThere } from './press'
import { sentByEnter } from './sent-by-enter'
import {
  addedHere,
  canBeWrittenIn,
  centreOf,
  fieldWithKeys,
  focusedIn,
  focusOf,
  insert,
  isUnderEnter,
  labelUnderKeys,
  pressedByKey,
  settleCount,
} from './under-keys'
import { isFurtherOn, readOnTo } from './way-there'

export interface Surroundings {
  worker: Worker
  parked: Parked
  /** Where a parked file is found. */
  linkTo(file: { id: string; name: string }): string
  /** The login that the one who asks has saved for the page at this address. */
  loginFor(address: string): Login
}

/** Null for one that no page can have. */
export function sizeOf(w: unknown, h: unknown): Size | null {
  const [width, height] = [Math.round(Number(w)), Math.round(Number(h))]
  const isPossible = width >= 320 && height >= 200 && Math.max(width, height) <= 1920
  return isPossible ? { width, height } : null
}

type Body = Record<string, unknown>
type Act = (session: Session, body: Body, around: Surroundings) => Promise<object | undefined>

const longestText = 4000
/** Some pages say ever new things. Who reads them knows how often that was. */
const mostReadings = 3
/** In milliseconds, until a style has done what it does under the mouse. */
const settlingMs = 300
/** Without this answer a phone brings no keyboard. A page that stands still gives none. */
const focusMs = 5000
/** For what stands in a window that hasn't come yet. */
const emptyMs = 500
const longestCode = 8000
const day = 86_400_000

/** What `/act` can do. Each gives what it has to say beside the state of the page. */
export const acts: Readonly<Record<string, Act>> = {
  async navigate({ tab }, { url, task, knownAt, isNamed }, { worker }) {
    const address = await worker.address(textOf(url))
    await tab.drive(pressOf(task, { kind: 'open' }), address)
    // For a task that is about to begin.
    if (!task) await tab.keepTo(sitesIn(knownAt))
    const isLed = isRecord(task) && task.isLed === true
    await tab.go(address, undefined, isLed ? 'led' : !task && isNamed === true ? 'named' : undefined)
    return {}
  },
  back: leaveBy('Back', (tab) => tab.back()),
  forward: leaveBy('Forward', (tab) => tab.forward()),
  reload: leaveBy('Reload', (tab) => tab.reload()),
  async ping() {
    return {}
  },
  async snapshot({ tab }, { url }, { worker }) {
    if (textOf(url)) await tab.go(await worker.address(textOf(url)))
    const snapshot = await read(tab)
    const { url: address } = tab.label()
    // Our own sheet has none.
    if (address && !snapshot.url) snapshot.isQuestion = true
    snapshot.url = address
    return { snapshot }
  },
  async click({ tab }, { x, y, element, elementText, task }) {
    const isNamed = isNumber(element) || (x === undefined && textOf(elementText) !== '')
    if (isNamed) {
      const { control, isList, painted, ...told } = await asked(tab, async () => {
        const control = await controlIn(tab, element, elementText)
        // Half of a label may say "show" where the whole of it says "and pay".
        const known = knownIn(tab, Number(element))
        const { text, ariaLabel = '' } = known ?? {
          text: (await toldApart(control, 'wholeLabel')) || textOf(elementText),
        }
        const label = /\p{L}/u.test(text) ? text : ariaLabel || text
        const seen = task
          ? {
              around: withNewPrice((await toldApart(control, 'around')) ?? ''),
              isGuide: (await toldApart(control, 'isGuide')) === true,
            }
          : {}
        const isList = isRead(task) && (await toldApart(control, 'isList')) === true
        return { control, isList, painted: await paintedAt(task, control), label, form: known?.form, ...seen }
      })
      if (isRead(task) && !painted.isFurtherOn) await untilUncovered(control)
      await tab.drive(pressOf(task, { ...told, ...painted }), () => centreOf(control))
      // A list only opens, and what is chosen there is pressed in its turn.
      if (!isRead(task) || isList) {
        await tab.touch((page) => press(page, control, tab.isReached))
        return {}
      }
      // Some comes only as one reads on.
      if (painted.isFurtherOn) await readOnIn(tab, control)
      let read: Shown | undefined
      let left = mostReadings
      // What stands there once the mouse is on it has to be what somebody has read.
      const deed: Deed = async (page, readFirst) => {
        const { point, shown } = await (read ? aimAgain(page, control, read) : aim(page, control))
        await lookBehind(tab, page)
        const news = tab.isReached(shown)
        read = shown
        left -= 1
        if (!news || left <= 0) return page.mouse.click(...point)
        // Its colours come to rest under the mouse, and are read so.
        await rest(settlingMs)
        tab.isReached({ label: shown.label, words: await wordsThere(page, control) })
        readFirst(news, deed)
      }
      await tab.pressRead(deed, control, true)
      return {}
    }
    const point = pointOf(x, y)
    if (!point) throw new Refusal('BAD_REQUEST', 'A click needs a point or an element.')
    // Whoever clicks elsewhere has no file for the field.
    tab.forgetChooser()
    const there = isRead(task) ? await elementAt(tab.top(), point) : null
    await tab.drive(pressOf(task, { label: textOf(elementText), ...(await paintedAt(task, there)) }), point)
    if (isRead(task)) await tab.pressRead((page) => page.mouse.click(...point), there)
    else await tab.touch((page) => page.mouse.click(...point))
    return { focused: (await tab.during(focusOf, focusMs).catch(() => null)) ?? null }
  },
  async resize({ tab }, { w, h }) {
    const size = sizeOf(w, h)
    if (!size) throw new Refusal('BAD_REQUEST', 'A page is from 320 to 1920 pixels wide, and 200 high at least.')
    await tab.resize(size)
    return {}
  },
  async pointer({ tab }, { kind, x, y, count, button: named }) {
    const point = pointOf(x, y)
    if (!point) throw new Refusal('BAD_REQUEST', 'A pointer is somewhere.')
    const clickCount = Math.min(Math.max(Number(count) || 1, 1), 3)
    const button = named === 'right' ? 'right' : 'left'
    const press = async (page: Page) => {
      await page.mouse.move(...point)
      if (kind === 'down') await page.mouse.down({ clickCount, button })
      if (kind === 'up') await page.mouse.up({ clickCount, button })
    }
    if (kind !== 'move') await tab.drive(null, point)
    if (kind === 'up') await tab.touch(press)
    else await tab.during(press, 5000)
    const cursor = await tab.during((page) => page.evaluate(cursorAt, point), 500).catch(() => '')
    return { cursor: textOf(cursor) }
  },
  async type({ tab }, { text, x, y, element, elementText, clearFirst, replaces, task }) {
    const words = textOf(text)
    if (words.length > longestText) throw new Refusal('BAD_REQUEST', 'That is too much text at once.')
    const point = pointOf(x, y)
    const { field, isPress, isListed, painted } = await asked(tab, async () => {
      const field = isNumber(element) ? await controlIn(tab, element, elementText) : null
      return {
        field,
        // A click on something else than a field is a press like any other.
        isPress: field !== null && !(await field.evaluate(canBeWrittenIn)),
        // Many lists do at once what is chosen there, and send neither its words nor a press.
        isListed: isRead(task) && field !== null && (await toldApart(field, 'isList')) === true,
        painted: await paintedAt(task, field),
      }
    })
    if (field && isRead(task) && !painted.isFurtherOn) await untilUncovered(field)
    const label = isPress ? (knownIn(tab, Number(element))?.text ?? 'Text') : isListed ? words : ''
    await tab.drive(pressOf(task, { label, ...painted, ...(isListed ? { isListed } : { isTyping: !isPress }) }))
    // Whoever is typing sees each letter at once.
    if (!field && !point) await tab.during((page) => insert(page, words))
    else {
      const write = async (page: Page) => {
        if (field) await press(page, field, tab.isReached)
        else await page.mouse.click(...point!)
        const written = field && (await fieldWithKeys(page))
        // Many a field says only now what comes of it.
        if (field && isRead(task)) tab.isReached({ label: '', words: await wordsThere(page, field) })
        const before = isRead(task) ? await written?.evaluate(textHeldBy).catch(() => '') : ''
        const added = clearFirst === true && replaces !== true ? await addedHere(page, words, task) : null
        if (clearFirst === true) await page.keyboard.press(added === null ? 'ControlOrMeta+A' : 'ControlOrMeta+End')
        if (added !== '') await insert(page, added ?? words)
        const holdsNothing = (input: HTMLElement) => 'value' in input && input.value === ''
        const isEmpty = words && (await written?.evaluate(holdsNothing).catch(() => false))
        if (isEmpty) throw new Refusal('ELEMENT', 'The field stayed empty: it wants something else.')
        // It may have brought another page.
        if (before) await settleCount(written!, before, words).catch(() => undefined)
      }
      if (field && painted.isFurtherOn) await readOnIn(tab, field)
      // Of a longer text the next piece comes at once.
      await (isRead(task) && words.length < longestText ? tab.pressRead(write, field) : tab.touch(write))
    }
    return { focused: (await tab.during(focusOf, focusMs)) ?? null }
  },
  async key({ tab }, { key, task }) {
    const name = textOf(key) || 'Enter'
    const mayPress = /^(?:Enter| |Space)$/.test(name)
    const pressed = task && mayPress ? await tab.during(labelUnderKeys, focusMs).catch(() => name) : name
    const focused = isRead(task) ? await tab.during(focusedIn, focusMs).catch(() => null) : null
    const button = focused && name === 'Enter' ? await sentByEnter(focused.element).catch(() => null) : null
    // Some forms have a hidden one for Enter alone.
    const control = (await button?.isVisible()) ? button : focused?.element
    const painted = await paintedAt(task, control)
    // Whoever gets to the end may have agreed to something by that.
    const isFurtherOn = /^(?:End|PageDown)$/.test(name) && ({ isFurtherOn: true } as const)
    const told = {
      label: pressed || name,
      isOnNothing: pressed === null,
      ...(button && (await asPressed(tab, button))),
    }
    const deed = pressOf(task, { ...told, ...painted, ...isFurtherOn })
    await tab.drive(deed, mayPress ? () => pressedByKey(tab.top()) : null)
    let left = mostReadings
    const type: Deed = async (page, readFirst) => {
      if (button && !(await isUnderEnter(page, button)))
        throw new Refusal('ELEMENT', 'Enter presses something else now.')
      // Where the keys have left the field only now, its page may say something by that.
      const isMoved =
        button && (await button.evaluate((one, field) => one !== field && one.matches(':focus'), focused!.element))
      const news = isMoved && tab.isReached({ label: '', words: await wordsThere(page, control) })
      left -= 1
      if (news && left > 0) return readFirst(news, type)
      await page.keyboard.press(name).catch((error) => {
        if (/Unknown key/.test(messageOf(error))) throw new Refusal('BAD_REQUEST', `There is no key named ${name}.`)
        throw error
      })
    }
    if (button && control && painted.isFurtherOn) await readOnIn(tab, control)
    await (isRead(task) ? tab.pressRead(type, control) : tab.touch((page) => type(page, () => undefined)))
    return {}
  },
  async scroll({ tab }, { dy, dx, x, y, task }) {
    // Whoever reads to the end may have agreed to something by that.
    if (isRead(task)) await tab.drive(pressOf(task, { isTyping: true, isScrolled: true }))
    const { width, height } = tab.top().viewportSize()!
    const [down, right] = [dy, dx].map((by) => Math.max(-2000, Math.min(2000, Number(by) || 0))) as [number, number]
    const turn = async (page: Page) => {
      // The wheel would turn the number that was typed there.
      if (!pointOf(x, y)) await (await focusedIn(page))?.element.evaluate(leaveNumber)
      await page.mouse.move(...(pointOf(x, y) ?? [width / 2, height / 2]))
      // Some comes only as one reads on, and nobody who reads leaps over it.
      const steps = isRead(task) ? Math.max(1, Math.ceil(Math.abs(down) / (height * 0.6))) : 1
      for (let left = steps; left > 0; left -= 1) {
        await page.mouse.wheel(right / steps, down / steps)
        if (left > 1) await rest(100)
      }
    }
    // It leads nowhere else, so that nothing has to be waited for.
    await (isRead(task) ? tab.pressRead(turn) : tab.during(turn))
    return {}
  },
  async setfile({ tab }, { element, uploadId, name, task }, { parked }) {
    const file = parked.get(textOf(uploadId))
    if (!file) return { set: false, reason: 'that file is no longer there' }
    const given = { name: textOf(name) || file.name, mimeType: file.type, buffer: await readFile(file.path) }
    const isNamed = isNumber(element) || Boolean(textOf(element))
    const waiting = isNamed ? null : tab.chooser()
    const known = knownIn(tab, Number(element))
    const field = isNamed ? await findAgain(tab.top(), element as number | string, known, '') : waiting?.element()
    if (!field) return { set: false, reason: 'no file field waits for it' }
    await tab.drive(pressOf(task, { kind: 'file' }))
    const reason = await field.setInputFiles(given, { timeout: 10_000 }).then(() => '', messageOf)
    if (reason)
      return {
        set: false,
        reason: /not an HTMLInputElement|input of type "file"/.test(reason)
          ? 'that is no file field'
          : 'the page refused it',
      }
    tab.forgetChooser()
    const holds = await field.evaluate((input) => (input as HTMLInputElement).files?.length ?? 0).catch(() => 1)
    // Some pages take the file at once and empty the field.
    return { set: holds > 0 || waiting !== null, ...(holds === 0 && !waiting && { reason: 'the field stayed empty' }) }
  },
  async runcode({ tab }, { code, input }) {
    const text = textOf(code)
    if (!text.trim() || text.length > longestCode)
      throw new Refusal('BAD_REQUEST', 'There is no code, or too much of it.')
    const isExpression = compiles(`(async () => (\n${text}\n))`)
    const body = isExpression ? `return (\n${text}\n)` : text
    const call = `(async (input) => {\n${body}\n})(${JSON.stringify(textOf(input).slice(0, 20_000))})`
    const script = `${call}.then((value) => typeof value === 'string' ? value : JSON.stringify(value) ?? '')`
    leaveMark(tab.top())
    const result = await tab.during((page) =>
      page.evaluate(script).catch((error) => {
        throw new Refusal(
          'PAGE',
          `The code failed: ${
            messageOf(error)
              .replace(/^page\.evaluate: /, '')
              .split('\n')[0]
          }`,
        )
      }),
    )
    // It may lead on to another page.
    await tab.touch(async () => undefined)
    return { result: textOf(result).slice(0, 100_000) }
  },
  async login({ tab, unsaid }, { said, unwanted }, { loginFor }) {
    // Whoever has none for this page learns it before anything moves.
    loginFor(addressOf(tab.top()))
    // Where its site leads once they are in matters as before.
    await tab.drive(null, null, false)
    await withoutForeignCode(tab)
    const known = { said: listOf(said).map(textOf), unwanted: listOf(unwanted).map(textOf) }
    const signedIn = await signIn(tab, loginFor(addressOf(tab.top())), unsaid, known)
    return { snapshot: await read(tab), ...signedIn }
  },
  async downloads({ downloads }) {
    return { downloads: downloads.list() }
  },
  async 'fetch-download'({ downloads }, { url, name }, { parked, linkTo }) {
    const found = downloads.find(textOf(url), textOf(name))
    if (!found) throw new Refusal('NOT_FOUND', 'The browser has no such file.')
    const file = await parked.put({ name: textOf(name), type: found.type, until: Date.now() + day }, found.path)
    if (!file) throw new Refusal('TOO_MANY', 'too_large: there is no room for this file on the server.')
    return { url: linkTo(file), id: file.id, name: file.name, bytes: file.bytes, type: file.type }
  },
  async console({ tab }, { since }) {
    return tab.console(Number(since) || 0)
  },
  async answer({ tab }, { held, say }) {
    const word = (['yes', 'no', 'look', 'seen', 'pass'] as const).find((one) => one === say) ?? 'later'
    const came = await tab.answer(Number(held), word)
    // It may lead on to another page.
    await tab.touch(async () => undefined, false)
    return { came }
  },
  async lookaway({ tab }) {
    await tab.touch(() => tab.lookAway())
    return {}
  },
  async waitready({ tab }, { timeoutMs, task }) {
    const opened = isRead(task) && pressOf(task, { kind: 'open' })
    if (opened) await tab.attend(opened)
    tab.letRest(isRecord(task) && task.mayRest === true)
    // To the page the net is slow: it doesn't come to rest.
    if (tab.isHeld()) return {}
    const time = Math.max(500, Math.min(30_000, Number(timeoutMs) || 10_000))
    await tab.rested(time)
    return {}
  },
}

/** Whoever presses there once more goes on from where the page stands now. */
async function readOnIn(tab: Tab, control: ElementHandle<Element>): Promise<void> {
  const way = await readOnTo(control).catch(() => null)
  if (way?.passed) tab.shown.notePassing(addressOf(tab.top()), way.passed)
  if (way && !way.isThere)
    throw new Refusal('ELEMENT', 'The page takes long to draw, and was read on only a part of the way. Try again.')
}

const textHeldBy = (field: HTMLElement) => ('value' in field ? String(field.value) : '')

/** To another page of the same tab. The one that is left may say what that does. */
function leaveBy(label: string, go: (tab: Tab) => Promise<void>): Act {
  return async ({ tab }, { task }) => {
    if (!task || isRead(task)) await tab.drive(pressOf(task, { label }), '')
    await (isRead(task) ? tab.pressRead(() => go(tab)) : go(tab))
    return {}
  }
}

/** For each page, something that lives as long as the document in which code was run. */
const marks = new WeakMap<Page, Promise<JSHandle>>()

/** Known at once, since a sign-in may begin before the page has answered. */
function leaveMark(page: Page): void {
  const mark = page.evaluateHandle('document')
  mark.catch(() => undefined)
  marks.set(page, mark)
}

/**
 * What was run in a page may still listen there, and would hear each letter that is filled in. It reaches as far as the
 * windows that the page has opened.
 */
async function withoutForeignCode(tab: Tab): Promise<void> {
  for (let page: Page | null = tab.top(); page; page = await page.opener()) {
    if (!(await mayHoldCode(page))) continue
    if (page === tab.top()) await tab.go(addressOf(page))
    else await page.goto(page.url(), { waitUntil: 'commit' })
  }
}

async function mayHoldCode(page: Page): Promise<boolean> {
  const mark = marks.get(page)
  if (!mark) return false
  const asked = mark.then((document) => document.evaluate(() => false))
  const isGone = await inTime(
    asked.catch(() => true),
    2000,
  )
  // A page that doesn't answer may still have it.
  return isGone !== true
}

/** What the page is asked before anything is done there. While a question of the browser is open it stands still, and so would whoever waits for it. */
async function asked<Told extends object>(tab: Tab, work: () => Promise<Told>): Promise<Told> {
  const there = tab.top()
  for (let time = 0; time < 4 && tab.top() === there; time += 1) {
    const told = await tab.during(work)
    if (told) return told
  }
  throw isCovered()
}

/** The control that a snapshot has named, wherever it is now. */
async function controlIn(tab: Tab, element: unknown, label: unknown): Promise<ElementHandle<HTMLElement>> {
  const found = isNumber(element)
    ? await findAgain(tab.top(), element, knownIn(tab, element), textOf(label))
    : await findByWords(tab.top(), textOf(label))
  if (!found) throw new Refusal('ELEMENT', "That control isn't on the page any more.")
  return found
}

/** As a browser shows it, which says "auto" for much of it. */
function cursorAt([x, y]: [number, number]): string {
  const element = document.elementFromPoint(x, y)
  if (!element) return ''
  const { cursor } = getComputedStyle(element)
  if (cursor !== 'auto') return cursor
  if (element.matches('input, textarea, [contenteditable]')) return 'text'
  return element.closest('a[href]') ? 'pointer' : ''
}

/** A question of the browser may come up while its page is read. Then it is what there is to read. */
async function read(tab: Tab): Promise<PageSnapshot> {
  const before = tab.read.get(tab.top())
  if (tab.isStuck() && before) {
    const page = tab.top()
    const url = addressOf(page)
    const text = netOf(page.context()).lastWordsOf(page)
    // Another page has come since, and wants to lead on at once.
    const news = url === before.url ? {} : { url, text, headings: [], elements: [] }
    tab.read.set(page, { ...before, ...news })
    return { ...before, ...news }
  }
  // A window whose first page waits for an answer mostly says nothing at all.
  const isEmpty = tab.isStuck() && !(await inTime(tab.top().evaluate('true'), emptyMs))
  if (isEmpty) return (await takeSnapshot(tab.top(), 0)).snapshot
  for (let time = 0; time < 4; time += 1) {
    const found = await tab.during(async (page) => {
      const [{ snapshot: own, drawn }, behind] = await Promise.all([takeDrawn(page), lookBehind(tab, page)])
      const snapshot = { ...own, ...(behind.length > 0 && { behind }) }
      tab.shown.note(snapshot.url, drawn ?? snapshot.text.split('\n').map(asHidden).join('\n'))
      tab.read.set(page, snapshot)
      return snapshot
    })
    if (found) return found
  }
  throw new Refusal('PAGE', "The page doesn't come to rest.")
}

/** A window lies on the page that has opened it, which may say only since then what is chosen by that window. */
async function lookBehind({ shown }: Tab, window: Page): Promise<NonNullable<PageSnapshot['behind']>> {
  const behind: { host: string; text: string }[] = []
  for (let page = await window.opener(); page; page = await page.opener()) {
    const [words, seen] = await Promise.all([drawnIn(page), inTime(takeSnapshot(page, behindMs), 2 * behindMs)])
    if (words !== null) shown.note(addressOf(page), words)
    if (seen?.snapshot.text) behind.push({ host: hostOf(seen.snapshot.url), text: seen.snapshot.text })
  }
  return behind
}
/** A page that its window holds up doesn't answer. */
const behindMs = 1000

const elementAt = async (page: Page, point: readonly [x: number, y: number]) => {
  const found = page.evaluateHandle(([x, y]) => document.elementFromPoint(x, y), point)
  return (await inTime(found, focusMs))?.asElement() ?? null
}

/** As if it were clicked. */
async function asPressed(tab: Tab, button: ElementHandle<HTMLElement>): Promise<Partial<Press>> {
  const label = (await toldApart(button, 'wholeLabel')) || (await toldApart(button, 'nameOf'))
  const form = tab.read.get(tab.top())?.elements.find(({ text }) => text === label)?.form
  return { ...(label && { label }), form, around: withNewPrice((await toldApart(button, 'around')) ?? '') }
}

/** Without a list, all sites may know who the user is. */
export const sitesIn = (given: unknown): string[] | undefined =>
  Array.isArray(given) ? given.map(textOf).filter(Boolean) : undefined

/** Somebody is there who can tell what a press does. */
const isRead = (task: unknown) => isRecord(task) && task.reads === true

/** What stands there without being a text of the page. */
async function paintedAt(
  task: unknown,
  control?: ElementHandle<Element> | null,
): Promise<Pick<Press, 'painted' | 'isNoLink' | 'isPictured' | 'isFurtherOn'>> {
  if (!isRead(task) || !control) return {}
  const painted = await toldApart(control, 'paintedNear').catch(() => '')
  const isElse = await toldApart(control, 'isNoLink').catch(() => false)
  const isOnPicture = await toldApart(control, 'isPictured').catch(() => false)
  const isBelow = await isFurtherOn(control).catch(() => false)
  return {
    ...(painted && { painted }),
    ...(isElse && { isNoLink: true }),
    ...(isOnPicture && { isPictured: true }),
    ...(isBelow && { isFurtherOn: true }),
  }
}

/** Null while the user does it. */
function pressOf(task: unknown, more: Partial<Press>): Omit<Press, 'page'> | null {
  if (!isRecord(task)) return null
  const filled = listOf(task.filled).map((pair) => listOf(pair).map(textOf))
  return {
    ...{ kind: task.code === true ? 'code' : 'press', label: '', around: '' },
    filled: filled.map(([field = '', text = '']) => [field, text] as const),
    order: textOf(task.order),
    ...(isRead(task) && { hasReader: true }),
    ...(isRead(task) && task.isOrder !== true && { isForAnswer: true }),
    ...more,
  }
}

const leaveNumber = (element: Element) => element.matches('[type=number]') && (element as HTMLElement).blur()

function knownIn(tab: Tab, element: number): PageElement | undefined {
  return tab.read.get(tab.top())?.elements.find(({ i }) => i === element)
}

function compiles(code: string): boolean {
  try {
    return Boolean(new Script(code))
  } catch {
    return false
  }
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

function pointOf(x: unknown, y: unknown): [number, number] | null {
  return isNumber(x) && isNumber(y) ? [x, y] : null
}
