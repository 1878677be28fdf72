import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, Page } from 'playwright-core'
import { type Shown, wordsThere } from '../act/press'
import type { Gate } from '../hold/hold-requests'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import type { ShownSoFar } from '../seen/shown-so-far'
import { mayBeMade } from './may-be-sent'

/** It may come upon something that has to be read in its turn, before it goes on. */
export type Deed = (page: Page, readFirst: (news: string, goOn: Deed) => void) => Promise<unknown>

/** By a question of the browser, or a window. Then that is what there is to read. */
export const isCovered = (): Refusal => new Refusal('ELEMENT', 'Something has come up over that page.')

/** What is pressed only once somebody has read what that does. */
export interface Presses {
  /** The mouse is on what was to be pressed. Gives what stands there by now that nobody has read. */
  isReached(shown: Shown): string
  /** At that control if any. Until it is read its question is held. */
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
  /** What was shown since then nobody has read for the latest press. */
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
      // A question about something else has come up meanwhile, and nobody waits here any more.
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
      // Some may have come since the page was read.
      readUpTo = 0
      isReached({ label: '', words })
      await askFirst(press)
    },
    async goOn() {
      if (waiting) await make(waiting)
    },
  }
}

/** It may say one word after the other, and hasn't come to the end. Only the page itself knows that: by our clock it is silent on a busy computer. */
async function isSpeaking(page: Page): Promise<boolean> {
  const ask = () => (globalThis as { vexoraIsSpeaking?: boolean }).vexoraIsSpeaking === true
  const told = page.frames().map((frame) =>
    inTime(
      frame.evaluate(ask).catch(() => false),
      patience.answer,
    ),
  )
  const [own, ...others] = await Promise.all(told)
  // Some frames never answer.
  return own !== false || others.includes(true)
}

/** A page stands still until what lies over it is answered, and so would whoever reads it. */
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
