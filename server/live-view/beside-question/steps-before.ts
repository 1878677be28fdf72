import { isShowing } from '#rules/pages/deed-facts'
import { plain, wants } from '#rules/pages/site-words'
import type { PartOfPicture, PartPictured } from '#rules/wire/live-view-routes'
import { isStillThere, tellingIn, wasOnlyRead } from './only-read'
import type { OutOfSight, StepNoted, StepToNote, Stood, View } from './steps-out-of-sight'

/** The picture of a part of a page, as it was when something was pressed there. */
export interface PartSeen {
  part: PartPictured
  /** It lies over the page, as a sheet to confirm what is set below. */
  isOver: boolean
  /** How much of the page is in the picture, in pixels of the window. */
  top: number
  bottom: number
  /** What stood at this height of the window is at the upper edge of its last picture. */
  edge: number
}

interface Step extends PartSeen {
  number: number
  label: string
  noted: StepNoted
  /** Another page has come since. */
  isLeft: boolean
  /** More was pressed there before than what one reads by. */
  isUsed: boolean
  /** The user has seen it there since, and may have changed it. */
  isTheirs?: true
}

/** All steps that an order has made in one tab, be it in one page or from page to page. */
export interface StepsBefore {
  /** With what was set in earlier ones and is out of sight by now. */
  whole(seen: PartSeen): Promise<PartPictured>
  /** Right before the press of what has this label. */
  keep(seen: PartSeen, label: string): Promise<void>
  /** The user does something there themselves. What they see there is no earlier step to be shown to them: it may be another colour by now. */
  changeByHand(now: View): void
  /** The user has said yes to what was pressed last. What comes next is another thing. */
  hearYes(): void
  /** Another page is there. */
  leave(): void
}

/** In pixels, one below the other: fifteen steps that fill a window each, or forty short questions. No phone draws a much longer picture. */
const most = { steps: 40, pictures: 48, height: 11_000 }
/** In pixels: plain text beside what is out of sight is as good as gone, too. */
const beside = 100

/** What a page tells of its steps. */
export interface TellsSteps {
  note(step: StepToNote): Promise<StepNoted | null>
  outOfSight(): Promise<OutOfSight | null>
}

export function openSteps(page: TellsSteps): StepsBefore {
  let steps: Step[] = []
  let count = 0
  /** The user has seen all that was set up to this step. */
  let agreed = 0
  /** Those of this page of which something was out of sight at the latest look. */
  let gone: OutOfSight['steps'] = []
  return {
    async whole({ part, isOver }) {
      if (steps.length === 0) return part
      const now = (await page.outOfSight()) ?? { steps: [], known: [], seen: [], path: '' }
      gone = now.steps
      const latestLeft = steps.findLast((one) => one.isLeft)
      const under = isOver ? steps.findLast((one) => !one.isOver && !one.isLeft) : undefined
      const later = [...now.seen]
      let next: View = now
      const before: PartOfPicture[] = []
      for (const step of steps.toReversed()) {
        const { seen } = step.noted
        const out = step.isLeft
          ? outOf(step, next, later, next === now)
          : gone.find(({ number }) => number === step.number)?.gone
        if (step === under) before.unshift(...picturesIn(step.part))
        else if (step.number > agreed && out?.length)
          before.unshift(...onlyOf(step, tellingIn(step, later, out, step === latestLeft)))
        later.push(...seen)
        next = step.noted
      }
      return withPicturesBefore(part, before)
    },
    async keep(seen, label) {
      count += 1
      const { isOver, top, bottom } = seen
      const noted = await page.note({ number: count, isOver, top, bottom, goesOn: wants.toGoOn.test(plain(label)) })
      if (!noted) return
      steps = [...steps, { ...seen, number: count, label, noted, isLeft: false, isUsed: false }].slice(-most.steps)
    },
    hearYes() {
      agreed = count
    },
    changeByHand({ path, seen }) {
      const here = new Set(seen.map(nameOf))
      const isSeen = ({ noted }: Step) => noted.path === path && noted.seen.every((one) => here.has(nameOf(one)))
      steps = steps.flatMap((one) => (!isSeen(one) ? one : one.isLeft ? [] : { ...one, isTheirs: true }))
    },
    leave() {
      const here = steps.filter((one) => !one.isLeft && one.number > agreed)
      const last = here.pop()
      const isUsed = here.some((one) => !isShowing(plain(one.label)) && !wasOnlyRead(one, last!.noted.seen))
      // A list that has closed again, or what was taken from a basket, was no longer there when this page was left.
      const isKept = (one: Step) => one.isLeft || one === last || gone.some(({ number }) => number === one.number)
      steps = steps
        .filter((one) => one.number > agreed && !one.isTheirs && isKept(one))
        .map((one) => ({ ...one, isLeft: true, isUsed: one.isUsed || (one === last && isUsed) }))
      gone = []
    },
  }
}

const nameOf = ({ under, says }: Stood) => `${under}\n${says}`

/** What its user adds while a task is under way makes another order of it, “job-7 1767370000000”, but what was set before still holds. */
export const isSameTask = (order: string, other = ''): boolean => order.split(' ')[0] === other.split(' ')[0]

export const picturesIn = ({ above = [], image, w, h }: PartPictured): PartOfPicture[] => [...above, { image, w, h }]

/**
 * Of a page that was left, what has stood in none since. Where the same one came back with less, as a basket does, the press has taken its row away, or all that was
 * there. But nobody orders from an empty one: what is gone right before the question (`isLatest`) was set for that.
 */
function outOf(
  { label, noted: { seen, path } }: Step,
  next: View,
  later: readonly Stood[],
  isLatest: boolean,
): number[] {
  const words = new Set(seen.map(({ says }) => says))
  const isLess = next.path === path && next.seen.every(({ says }) => words.has(says))
  if (isLess && !isLatest && !isStillThere(label, next.seen)) return []
  const known = new Set(later.map(nameOf))
  return seen.flatMap((one, place) => (known.has(nameOf(one)) || (isLess && one.isInRow) ? [] : place))
}

/** Of that step, what is out of sight by now, up to what is still there. */
function onlyOf({ part, edge, noted: { seen } }: Step, out: readonly number[]): PartOfPicture[] {
  if (out.length === 0) return []
  const gone = out.flatMap((place) => seen[place] ?? [])
  const others = seen.filter((_, place) => !out.includes(place))
  const [top, bottom] = [Math.min(...gone.map((one) => one.top)), Math.max(...gone.map((one) => one.bottom))]
  const start = Math.max(top - beside, ...others.map((one) => one.bottom).filter((end) => end <= top))
  const end = Math.min(bottom + beside, ...others.map((one) => one.top).filter((from) => from >= bottom))
  const { image, w, h, pressed } = part
  const [from, to] = [Math.max(0, start - edge), Math.min(h, end - edge)]
  const last = to > from ? [{ image, w, h, only: { from, to }, ...(pressed && { pressed }) }] : []
  return start < edge ? [...(part.above ?? []), ...last] : last
}

/** The newest stand last, and have room first. */
export function withPicturesBefore(picture: PartPictured, before: readonly PartOfPicture[]): PartPictured {
  let height = 0
  const first = before.findLastIndex(({ h, only = { from: 0, to: h } }) => {
    height += only.to - only.from
    return height > most.height
  })
  const near = before.slice(Math.min(first + 1, before.length - 1)).slice(-most.pictures)
  return near.length > 0 ? { ...picture, above: [...near, ...(picture.above ?? [])] } : picture
}
