import type { Press } from '#rules/pages/press'
import type { PartPictured } from '#rules/wire/live-view-routes'
import { whileCovered } from '../../server/live-view/as-whom/keep-secrets'
import { type AsPressed, openAsPressed } from '../../server/live-view/beside-question/as-pressed'
import type { PartToSet } from '../../server/live-view/beside-question/parts-to-set'
import type { PartHere } from '../../server/live-view/beside-question/picture-of-part'
import type { Aside } from '../../server/live-view/beside-question/push-aside'
import { withFrames } from '../../server/live-view/beside-question/steps-in-frames'
import type { OutOfSight, StepNoted, View } from '../../server/live-view/beside-question/steps-out-of-sight'
import { inTime } from '../../server/live-view/in-time'
import { type Bare, type InPage, pictureHere } from './as-it-stands'

type Box = Record<'x' | 'y' | 'w' | 'h', number>

/** In milliseconds, for what a page tells of its steps. */
const patience = 2000

interface Tabs<Around> {
  inPage<Told>(name: string, tabId: number, given: object, around: Around, frameId?: number): Promise<Told>
  /** Where the latest step is, with the corner of that in the outermost frame. Undefined: in the page itself. */
  frameOfStep(tabId: number): { frameId: number; within: { x: number; y: number } } | undefined
  documentIn(tabId: number): Promise<string | undefined>
  take(tabId: number): Promise<ImageBitmap>
  /** Throws where Chrome doesn't show that tab. */
  mayTake(tabId: number): Promise<unknown>
}

interface InTab<Around> {
  seen: AsPressed<number>
  around?: Around
  /** Its document at the latest look, and at the latest press. */
  page?: string | undefined
  pressedIn?: string | undefined
}

/** For whoever is asked, a picture with all that is set around the control, in each tab that the user has given away. */
export function openWhatIsSet<Around>({ inPage, frameOfStep, documentIn, take, mayTake }: Tabs<Around>) {
  const tabs = new Map<number, InTab<Around>>()

  function open(tabId: number): InTab<Around> {
    const tell = <Told>(name: string, given: object = {}, frameId = 0) =>
      inPage<Told>(name, tabId, given, tab.around!, frameId)
    /** Of the control, in the outermost frame that it is in. */
    async function boxWithin() {
      const frame = frameOfStep(tabId)
      const box = frame && (await tell<Box>('boxOfAimed', {}, frame.frameId).catch(() => null))
      return box ? { ...box, x: box.x + frame.within.x, y: box.y + frame.within.y } : undefined
    }
    const page: InPage = {
      look: async (back) =>
        tell<PartHere>('partAround', { ...(back !== undefined && { back }), within: await boxWithin() }),
      take: () => take(tabId),
      push: async (place, from, to, at) =>
        (await tell<{ aside: Aside | null }>('pushAside', { place, from, to, at })).aside,
      uncover: async (from, to) => (await tell<{ bare: Bare | null }>('uncover', { from, to })).bare,
      coverAgain: () => tell('coverAgain'),
      find: async (between) => (await tell<{ places: number[] }>('findPartsToSet', { between })).places,
      show: async (place, head) => (await tell<{ part: PartToSet | null }>('showPartToSet', { place, head })).part,
      goBack: () => tell('backToPlace'),
    }
    const tab: InTab<Around> = {
      seen: openAsPressed({
        picture: (_, mayRead, isWanted) =>
          withoutSecrets(tabId, tab.around!, () => pictureHere(page, mayRead, isWanted)),
        stepsIn: () =>
          withFrames<number>({
            whole: 0,
            async pressed() {
              const frame = frameOfStep(tabId)
              if (!frame) return null
              const { y } = await tell<Box>('boxOfAimed')
              return { frame: frame.frameId, y: y + frame.within.y }
            },
            note: (frame, step) => inTime(tell<StepNoted>('noteStep', { step }, frame), patience),
            outOfSight: (frame) => inTime(tell<OutOfSight>('stepsOutOfSight', {}, frame), patience),
          }),
      }),
    }
    tabs.set(tabId, tab)
    return tab
  }

  /** Nobody tells an extension in time that another page is there. */
  async function lookIn(tabId: number, around: Around): Promise<InTab<Around>> {
    await mayTake(tabId)
    const tab = tabs.get(tabId) ?? open(tabId)
    tab.around = around
    const page = await documentIn(tabId)
    if (tab.page !== undefined && page !== undefined && tab.page !== page) tab.seen.leave(tabId)
    tab.page = page ?? tab.page
    return tab
  }

  /** A picture for others than the user shows dots where a page shows a password. */
  function withoutSecrets<Taken>(tabId: number, around: Around, take: () => Promise<Taken>): Promise<Taken> {
    // What Chrome shows in place of a page has none.
    const cover = (isCovered: boolean) =>
      inPage<{ isShown: boolean }>('coverSecrets', tabId, { isCovered }, around).then(
        ({ isShown }) => isShown,
        () => false,
      )
    return whileCovered(tabId, cover, take)
  }

  return {
    withoutSecrets,
    beginAnew(tabId: number, press: Pick<Press, 'order' | 'label'>): void {
      const tab = tabs.get(tabId) ?? open(tabId)
      tab.pressedIn = undefined
      tab.seen.beginAnew(press)
    },
    async keep(tabId: number, around: Around): Promise<void> {
      const tab = await lookIn(tabId, around)
      await tab.seen.keep(tabId, false)
      tab.pressedIn = tab.page
    },
    /** Null where something else is there by now. */
    async atPress(tabId: number): Promise<PartPictured | null> {
      const { seen, pressedIn } = tabs.get(tabId) ?? {}
      return pressedIn !== undefined && pressedIn === (await documentIn(tabId)) ? seen!.kept() : null
    },
    async now(tabId: number, around: Around): Promise<PartPictured | null> {
      return (await lookIn(tabId, around)).seen.now(tabId, true)
    },
    letPass: (tabId: number, noted: View): unknown => tabs.get(tabId)?.seen.letPass(tabId, noted),
    hearYes: (tabId: number, isAhead: boolean): void => tabs.get(tabId)?.seen.hearYes(isAhead),
    /** It goes to an address by itself, on another site than before. */
    leaveSite: (tabId: number): void => tabs.get(tabId)?.seen.forget(() => true),
    /** What was seen in a tab that has closed, or is the user's alone again, is nobody's business any more. */
    keepOnly(held: readonly string[]): void {
      for (const tabId of tabs.keys()) if (!held.includes(String(tabId))) tabs.delete(tabId)
    },
  }
}
