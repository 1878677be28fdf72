import { readFile } from 'node:fs/promises'
import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { isRecord, listOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'
import { signIn } from '../as-whom/sign-in'
import type { Login } from '../as-whom/vault'
import type { Deed } from '../gate/press-read'
import { withNewPrice } from '../gate/said-lines'
import type { Parked } from '../parked'
import { Refusal } from '../refusal'
import { toldApart } from '../seen/apart'
import { addressOf, findAgain } from '../seen/snapshot'
import type { Size, Tab } from '../tab'
import type { Session, Worker } from '../worker'
import { aim, aimAgain, press, type Shown, untilFree, wordsThere } from './press'
import { lookBehind, readPage } from './read-page-now'
import { runCode, withoutForeignCode } from './run-code'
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
import {
  answerMs,
  asked,
  asPressed,
  controlIn,
  elementAt,
  isNumber,
  isRead,
  knownIn,
  paintedAt,
  pointOf,
  pressOf,
  readOnIn,
} from './what-is-pressed'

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
/** Some pages say something new each time. After so many readings the press is made all the same, and the model hears how often it was. */
const mostReadings = 3
/** In milliseconds, until a control has the look that it gets under the mouse. */
const settlingMs = 300
const day = 86_400_000

/** What `/act` can do. Each gives what it has to say beside the state of the page. */
export const acts: Readonly<Record<string, Act>> = {
  async navigate({ tab }, { url, task, knownAt, isNamed }, { worker }) {
    const address = await worker.address(textOf(url))
    await tab.drive(pressOf(task, { kind: 'open' }), address)
    // Without a task, the page is only opened for one that is about to begin.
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
    const snapshot = await readPage(tab)
    const { url: address } = tab.label()
    // A question of the browser is shown on a sheet of our own, which has no address.
    if (address && !snapshot.url) snapshot.isQuestion = true
    snapshot.url = address
    return { snapshot }
  },
  async click({ tab }, { x, y, element, elementText, task }) {
    const isNamed = isNumber(element) || (x === undefined && textOf(elementText) !== '')
    if (isNamed) {
      const { control, isList, painted, ...told } = await asked(tab, async () => {
        const control = await controlIn(tab, element, elementText)
        // The whole label counts: half of it may say “show”, and the rest “and pay”.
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
      if (isRead(task) && !painted.isFurtherOn) await untilFree(control)
      await tab.drive(pressOf(task, { ...told, ...painted }), () => centreOf(control))
      // A press on a list only opens it. To choose an entry is a press of its own, and is read.
      if (!isRead(task) || isList) {
        await tab.touch((page) => press(page, control, tab.isReached))
        return {}
      }
      // Some lines come only as the page is scrolled.
      if (painted.isFurtherOn) await readOnIn(tab, control)
      let read: Shown | undefined
      let left = mostReadings
      let there = control
      // Right before the click the page has to say what a model has read. If it says anything new under the mouse, that is read first.
      const deed: Deed = async (page, readFirst) => {
        // A long list may have only the rows in view, and has made this one anew since its page was read back for a picture.
        if ((await toldApart(there, 'isThere').catch(() => null)) === false) {
          there = await controlIn(tab, element, elementText)
          // Each row may have the same button, and another one may stand there by now.
          if (task && withNewPrice((await toldApart(there, 'around')) ?? '') !== told.around)
            throw new Refusal('ELEMENT', 'The page has made its rows anew, and something else stands there now.')
        }
        const { point, shown } = await (read ? aimAgain(page, there, read) : aim(page, there))
        await lookBehind(tab, page)
        const news = tab.isReached(shown)
        read = shown
        left -= 1
        if (!news || left <= 0) return page.mouse.click(...point)
        // The control may still be changing its colours under the mouse.
        await rest(settlingMs)
        tab.isReached({ label: shown.label, words: await wordsThere(page, there) })
        readFirst(news, deed)
      }
      await tab.pressRead(deed, control, true)
      return {}
    }
    const point = pointOf(x, y)
    if (!point) throw new Refusal('BAD_REQUEST', 'A click needs a point or an element.')
    // A click elsewhere means that no file is wanted for the field.
    tab.forgetChooser()
    const there = isRead(task) ? await elementAt(tab.top(), point) : null
    await tab.drive(pressOf(task, { label: textOf(elementText), ...(await paintedAt(task, there)) }), point)
    if (isRead(task)) await tab.pressRead((page) => page.mouse.click(...point), there)
    else await tab.touch((page) => page.mouse.click(...point))
    return { focused: (await tab.during(focusOf, answerMs).catch(() => null)) ?? null }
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
        // If it is no field, the click on it is a press like any other.
        isPress: field !== null && !(await field.evaluate(canBeWrittenIn)),
        // Many lists act as soon as an entry is chosen. So that counts as a press of the entry.
        isListed: isRead(task) && field !== null && (await toldApart(field, 'isList')) === true,
        painted: await paintedAt(task, field),
      }
    })
    if (field && isRead(task) && !painted.isFurtherOn) await untilFree(field)
    const label = isPress ? (knownIn(tab, Number(element))?.text ?? 'Text') : isListed ? words : ''
    await tab.drive(pressOf(task, { label, ...painted, ...(isListed ? { isListed } : { isTyping: !isPress }) }))
    // The user is typing, and wants to see each letter at once.
    if (!field && !point) await tab.during((page) => insert(page, words))
    else {
      const write = async (page: Page) => {
        if (field) await press(page, field, tab.isReached)
        else await page.mouse.click(...point!)
        const written = field && (await fieldWithKeys(page))
        // Many a field says only once it is clicked what comes of a text there.
        if (field && isRead(task)) tab.isReached({ label: '', words: await wordsThere(page, field) })
        const before = isRead(task) ? await written?.evaluate(textHeldBy).catch(() => '') : ''
        const added = clearFirst === true && replaces !== true ? await addedHere(page, words, task) : null
        if (clearFirst === true) await page.keyboard.press(added === null ? 'ControlOrMeta+A' : 'ControlOrMeta+End')
        if (added !== '') await insert(page, added ?? words)
        const holdsNothing = (input: HTMLElement) => 'value' in input && input.value === ''
        const isEmpty = words && (await written?.evaluate(holdsNothing).catch(() => false))
        if (isEmpty) throw new Refusal('ELEMENT', 'The field stayed empty: it wants something else.')
        // The text may have brought another page, and then there is nothing to settle.
        if (written && isRead(task)) await settleCount(written, before ?? '', words).catch(() => undefined)
      }
      if (field && painted.isFurtherOn) await readOnIn(tab, field)
      // A text of full length is one piece of a longer one, and the next piece comes at once.
      await (isRead(task) && words.length < longestText ? tab.pressRead(write, field) : tab.touch(write))
    }
    return { focused: (await tab.during(focusOf, answerMs)) ?? null }
  },
  async key({ tab }, { key, task }) {
    const name = textOf(key) || 'Enter'
    const mayPress = /^(?:Enter| |Space)$/.test(name)
    const pressed = task && mayPress ? await tab.during(labelUnderKeys, answerMs).catch(() => name) : name
    const focused = isRead(task) ? await tab.during(focusedIn, answerMs).catch(() => null) : null
    const button = focused && name === 'Enter' ? await sentByEnter(focused.element).catch(() => null) : null
    // Some forms have a hidden button that only Enter presses.
    const control = (await button?.isVisible()) ? button : focused?.element
    const painted = await paintedAt(task, control)
    // “Who reads to the end agrees”: so the keys that lead there count as reading on.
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
      // The field was left for the button only now, and the page may say something new to that.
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
    // “Who reads to the end agrees”: so scrolling is read like a press.
    if (isRead(task)) await tab.drive(pressOf(task, { isTyping: true, isScrolled: true }))
    const { width, height } = tab.top().viewportSize()!
    const [down, right] = [dy, dx].map((by) => Math.max(-2000, Math.min(2000, Number(by) || 0))) as [number, number]
    const turn = async (page: Page) => {
      // In a field for numbers, the wheel would change the number.
      if (!pointOf(x, y)) await (await focusedIn(page))?.element.evaluate(leaveNumber)
      await page.mouse.move(...(pointOf(x, y) ?? [width / 2, height / 2]))
      // Some lines come only as one reads on. So a page is scrolled in steps, as by somebody who reads.
      const steps = isRead(task) ? Math.max(1, Math.ceil(Math.abs(down) / (height * 0.6))) : 1
      for (let left = steps; left > 0; left -= 1) {
        await page.mouse.wheel(right / steps, down / steps)
        if (left > 1) await rest(100)
      }
    }
    // If the user scrolls, no other page can come of it, so nothing has to be waited for.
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
    return { result: await runCode(tab, textOf(code), textOf(input)) }
  },
  async login({ tab, unsaid }, { said, unwanted }, { loginFor }) {
    // Fails at once if no login is saved for this page.
    loginFor(addressOf(tab.top()))
    // Not by hand: where the site leads after the sign-in is weighed as before.
    await tab.drive(null, null, false)
    await withoutForeignCode(tab)
    const known = { said: listOf(said).map(textOf), unwanted: listOf(unwanted).map(textOf) }
    const signedIn = await signIn(tab, loginFor(addressOf(tab.top())), unsaid, known)
    return { snapshot: await readPage(tab), ...signedIn }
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
    return (await tab.rested(time)) ? { isComing: true } : {}
  },
}

const textHeldBy = (field: HTMLElement) => ('value' in field ? String(field.value) : '')

/** Goes to another page of the same tab. The page that is left may say that this does something, so it is read too. */
function leaveBy(label: string, go: (tab: Tab) => Promise<void>): Act {
  return async ({ tab }, { task }) => {
    if (!task || isRead(task)) await tab.drive(pressOf(task, { label }), '')
    await (isRead(task) ? tab.pressRead(() => go(tab)) : go(tab))
    return {}
  }
}

/** The cursor that a browser shows there. It tells “auto” for most elements. */
function cursorAt([x, y]: [number, number]): string {
  const element = document.elementFromPoint(x, y)
  if (!element) return ''
  const { cursor } = getComputedStyle(element)
  if (cursor !== 'auto') return cursor
  if (element.matches('input, textarea, [contenteditable]')) return 'text'
  return element.closest('a[href]') ? 'pointer' : ''
}

/** Without a list, all sites may know who the user is. */
export const sitesIn = (given: unknown): string[] | undefined =>
  Array.isArray(given) ? given.map(textOf).filter(Boolean) : undefined

const leaveNumber = (element: Element) => element.matches('[type=number]') && (element as HTMLElement).blur()
