import type { PartPictured } from '#rules/wire/live-view-routes'
import type { PartToSet } from '../../server/live-view/seen/parts-to-set'
import type { Aside } from '../../server/live-view/seen/push-aside'
import { isSameTask, openSteps, type StepsBefore } from '../../server/live-view/seen/steps-before'
import type { OutOfSight, StepNoted } from '../../server/live-view/seen/steps-out-of-sight'
import { type PartHere, pictureHere } from './as-it-stands'

interface Tabs<Around> {
  inPage<Told>(name: string, tabId: number, given: object, around: Around): Promise<Told>
  documentIn(tabId: number): Promise<string | undefined>
  take(tabId: number): Promise<ImageBitmap>
  /** Throws where Chrome doesn't show that tab. */
  mayTake(tabId: number): Promise<unknown>
}

/** What an order has done in the page of a tab, and how that stood at its latest press. Afterwards many a form is empty. */
interface InTab {
  page: string
  steps: StepsBefore
  last?: PartPictured
}

/** For whoever is asked, a picture with all that is set around the control, as `openAsPressed` takes it in the server's browser. */
export function openWhatIsSet<Around>({ inPage, documentIn, take, mayTake }: Tabs<Around>) {
  const tabs = new Map<number, InTab>()
  const orders = new Map<number, string>()
  const labels = new Map<number, string>()
  const agreed = new Set<number>()

  async function inTab(tabId: number, around: Around): Promise<InTab> {
    const page = (await documentIn(tabId)) ?? ''
    const known = tabs.get(tabId)
    if (known?.page === page) return known
    known?.steps.leave()
    const steps =
      known?.steps ??
      openSteps({
        note: (step) => inPage<StepNoted>('noteStep', tabId, { step }, around),
        outOfSight: () => inPage<OutOfSight>('stepsOutOfSight', tabId, {}, around),
      })
    const fresh = { page, steps }
    tabs.set(tabId, fresh)
    return fresh
  }

  async function look(tabId: number, around: Around, mayRead: boolean) {
    await mayTake(tabId)
    const cover = (isCovered: boolean) => inPage<{ isShown: boolean }>('coverSecrets', tabId, { isCovered }, around)
    const eyes = {
      look: (back?: number) => inPage<PartHere>('partAround', tabId, back === undefined ? {} : { back }, around),
      take: () => take(tabId),
      async push(place: number, from: number, to: number, at: number | null) {
        return (await inPage<{ aside: Aside | null }>('pushAside', tabId, { place, from, to, at }, around)).aside
      },
      async find(between: object) {
        return (await inPage<{ places: number[] }>('findPartsToSet', tabId, { between }, around)).places
      },
      async show(place: number, head: number) {
        return (await inPage<{ part: PartToSet | null }>('showPartToSet', tabId, { place, head }, around)).part
      },
      goBack: () => inPage('backToPlace', tabId, {}, around),
    }
    const { isShown } = await cover(true)
    try {
      const seen = await pictureHere(eyes, mayRead)
      const tab = await inTab(tabId, around)
      return { tab, seen, whole: await tab.steps.whole(seen) }
    } finally {
      if (isShown) await cover(false)
    }
  }

  return {
    /** Another press begins there. */
    beginAnew(tabId: number, order: string, label: string): void {
      agreed.delete(tabId)
      labels.set(tabId, label)
      const tab = tabs.get(tabId)
      if (!isSameTask(order, orders.get(tabId))) tabs.delete(tabId)
      else if (tab) tab.last = undefined
      orders.set(tabId, order)
    },
    /** Right before the press. */
    /** The tab goes to an address by itself, on another site than before. */
    leave: (tabId: number): boolean => tabs.delete(tabId),
    async keep(tabId: number, around: Around): Promise<void> {
      const { tab, seen, whole } = await look(tabId, around, false)
      tab.last = whole
      await tab.steps.keep(seen, labels.get(tabId) ?? '')
      if (agreed.has(tabId)) tab.steps.hearYes()
    },
    async atPress(tabId: number): Promise<PartPictured | null> {
      const { page, last } = tabs.get(tabId) ?? {}
      return last && page === (await documentIn(tabId)) ? last : null
    },
    now: async (tabId: number, around: Around): Promise<PartPictured> => (await look(tabId, around, true)).whole,
    hearYes(tabId: number, isAhead: boolean): void {
      tabs.get(tabId)?.steps.hearYes()
      if (isAhead) agreed.add(tabId)
    },
  }
}
