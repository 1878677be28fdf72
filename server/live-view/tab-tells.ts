import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { HeldSending, PageState } from '#rules/wire/live-view-routes'
import type { Entries } from './as-whom/entries'
import type { Leading } from './as-whom/lead-on'
import type { Ways } from './as-whom/where-it-leads'
import type { Downloads } from './downloads'
import type { Gate } from './hold/hold-requests'
import type { Pictures } from './pictures'
import type { Pile } from './pile'
import { addressOf } from './seen/snapshot'

/** What a tab tells the app: where it is, what waits for an answer, and what has left it. */
export interface TabTells {
  state(): Promise<PageState>
  /** The same at once, for each picture of the page: with the title as it was last heard of, and without all that stands there. */
  label(): PageState
  /** All that the user may be asked about, by any page of this tab. */
  held(): HeldSending[]
  /** The addresses of requests that wait though their page needs no answer. */
  resting(): string[]
  /** Asks for the title, which often comes after the page. Then another picture tells it. */
  hearTitle(page: Page): void
  /** Another document has come. */
  forgetTitle(page: Page): void
}

interface Surroundings {
  pile: Pile
  gates: ReadonlyMap<Page, Gate>
  entries: Entries
  downloads: Downloads
  pictures: Pictures
  isLeaving(page: Page): ReturnType<Ways['isLeaving']> | undefined
  whose: Leading['whose']
  /** What a file field that was clicked takes. */
  wantsFile(): PageState['wantsFile']
}

/** In milliseconds. On its way to another address a page tells no title; else it may only be slow. */
const patience = { leaving: 400, there: 1500 }

export function openTabTells(given: Surroundings): TabTells {
  const { pile, gates, entries, downloads, pictures, isLeaving, whose, wantsFile } = given
  const titles = new WeakMap<Page, string>()

  const allOf = <Kind>(pick: (gate: Gate) => Kind[]) => [...gates.values()].flatMap(pick)
  const heldNow = () => [...allOf((gate) => gate.held()), ...entries.held()]
  const resting = () => allOf((gate) => [...gate.resting()])

  const files = () => {
    const listed = downloads.list()
    const downloaded = listed.filter(({ state }) => state === 'done').length
    const isLoading = listed.some(({ state }) => state === 'running')
    const wanted = wantsFile()
    return {
      ...(wanted && { wantsFile: wanted }),
      ...(downloaded > 0 && { downloaded }),
      ...(isLoading && { downloading: true as const }),
    }
  }
  const waits = () => {
    const held = heldNow()
    const stayed = [...gates.values()].map((gate) => gate.stayed()).findLast(Boolean)
    const rests = resting().length > 0 && { rests: true as const }
    return { ...(held.length > 0 && { held }), ...rests, ...(stayed && { stayed }) }
  }
  const sendings = () => {
    const sent = allOf((gate) => gate.sent())
    const hasSaidMore = [...gates.values()].some((gate) => gate.hasSaidMore())
    return { ...waits(), ...(sent.length > 0 && { sent }), ...(hasSaidMore && { hasSaidMore: true as const }) }
  }

  async function titleOf(page: Page): Promise<string> {
    const asked = page.title().then(
      (title) => {
        titles.set(page, title)
        return title
      },
      () => '',
    )
    const title = await Promise.race([
      asked,
      rest(isLeaving(page) ? patience.leaving : patience.there, null, { ref: false }),
    ])
    if (title === null) void asked.then(() => pictures.repeat())
    return title ?? titles.get(page) ?? ''
  }

  return {
    async state() {
      const { page, address } = pile.top()
      return {
        url: address ?? addressOf(page),
        title: await titleOf(page),
        ...whose(page),
        ...files(),
        ...sendings(),
      }
    },
    label() {
      const { page, address } = pile.top()
      const { held, ...waiting } = waits()
      const asked = held?.map(({ clue, ...one }) => one)
      return {
        url: address ?? addressOf(page),
        title: titles.get(page) ?? '',
        ...whose(page),
        ...files(),
        ...waiting,
        ...(asked && { held: asked }),
      }
    },
    held: heldNow,
    resting,
    hearTitle: (page) => void titleOf(page).then(() => pictures.repeat()),
    forgetTitle: (page) => void titles.delete(page),
  }
}
