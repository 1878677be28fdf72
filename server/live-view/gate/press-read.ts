import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, Page } from 'playwright-core'
import { type Shown, wordsThere } from '../act/press'
import type { Gate } from '../hold/hold-requests'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import type { ShownSoFar } from '../seen/shown-so-far'
import { mayBeMade } from './may-be-sent'

/** What is done in the page. On its way it may find something new, which a model has to read before it goes on. */
export type Deed = (page: Page, readFirst: (news: string, goOn: Deed) => void) => Promise<unknown>

/** A question of the browser, or a new window, lies over the page. It has to be read first. */
export const isCovered = (): Refusal => new Refusal('ELEMENT', 'Something has come up over that page.')

/** Presses that are made only once a model has read what they do. */
export interface Presses {
  /** The mouse is on what was to be pressed. Gives what stands there by now that nobody has read. */
  isReached(shown: Shown): string
  /** At that control, if any. Until it is read, its question is among those that the gate holds. */
  press(press: Deed, control?: ElementHandle<Element> | null, isClick?: boolean): Promise<void>
  /** After a yes to the question that was held for it. */
  goOn(): Promise<void>
}

/** In milliseconds, for a page that never answers. */
const patience = { answer: 2000, sentence: 30_000 }

export function openPresses(
  shown: ShownSoFar,
  gates: () => Gate[],
  /** Of the page in which is pressed. What the browser itself asks is answered to the page below. */
  gate: () => Gate | undefined,
  top: () => Page,
  /** Where the control of the latest press was found: something may have come up over that since. */
  found: () => Page,
  touch: (work: (page: Page) => Promise<unknown>) => Promise<void>,
): Presses {
  /** Up to here, what the page has shown was read for the latest press. */
  let readUpTo = 0
  let waiting: Deed | undefined
  let isByMouse = false

  const isReached = (now: Shown) => {
    const since = readUpTo > 0 ? shown.linesSince(readUpTo) : []
    return (
      gates()
        .map((one) => one.touch({ ...now, since }))
        .find(Boolean) ?? ''
    )
  }

  async function askFirst(press: Deed, news = ''): Promise<void> {
    const asked = gate()
    const isFree = !asked || mayBeMade(asked, news)
    readUpTo = shown.upTo()
    waiting = press
    if (isFree) await make(press)
  }

  async function make(press: Deed): Promise<void> {
    const unread: [goOn: Deed, news: string][] = []
    let isLate = false
    const readFirst = (news: string, goOn: Deed) => {
      // The press is over for its caller, so what it finds only now is asked about by itself.
      if (isLate) void askFirst(goOn, news).catch(() => undefined)
      else unread.push([goOn, news])
    }
    if (isByMouse) for (const one of gates()) one.aim()
    await touch((page) => press(page, readFirst))
    isLate = true
    for (const one of unread) await askFirst(...one)
  }

  return {
    isReached,
    async press(press, control, isClick = false) {
      isByMouse = isClick
      const words = await unlessCovered(found(), top, async (page) => {
        for (const end = Date.now() + patience.sentence; (await isSpeaking(page)) && Date.now() < end; ) await rest(50)
        return wordsThere(page, control)
      })
      // Lines may have come since the page was read.
      readUpTo = 0
      isReached({ label: '', words })
      await askFirst(press)
    },
    async goOn() {
      if (waiting) await make(waiting)
    },
  }
}

/** Some pages show a sentence word by word. Only the page itself knows whether it goes on: on a busy computer, our clock would find it silent in between. */
async function isSpeaking(page: Page): Promise<boolean> {
  const ask = () => (globalThis as { vexoraIsSpeaking?: boolean }).vexoraIsSpeaking === true
  const told = page.frames().map((frame) =>
    inTime(
      frame.evaluate(ask).catch(() => false),
      patience.answer,
    ),
  )
  const [own, ...others] = await Promise.all(told)
  // Some frames never answer. For the page itself, no answer means that it may still go on.
  return own !== false || others.includes(true)
}

/** A page under a question of the browser doesn't answer. So reading it ends as soon as something lies over it. */
async function unlessCovered<Told>(there: Page, top: () => Page, read: (page: Page) => Promise<Told>): Promise<Told> {
  let isRead = false
  const covered = async () => {
    while (!isRead && top() === there) await rest(25)
    throw isCovered()
  }
  try {
    return await Promise.race([read(there), covered()])
  } finally {
    isRead = true
  }
}
