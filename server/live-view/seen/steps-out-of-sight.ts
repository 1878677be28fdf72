import type { Settable, settableParts } from './what-can-be-set'

/** What was to be seen as something was pressed in this page. */
interface Step {
  number: number
  pressed: Element | null
  /** What the control lies in, over the page, such as the list of a field. */
  layer: Element | null
  isFixed: boolean
  isOneOfMany: boolean
  /** It leads to another page, though its document may stay. */
  isWay: boolean
  /** All that was on the page, and what of it is in the picture. */
  there: Settable[]
  seen: Settable[]
}
interface Apart {
  vexoraSteps?: Step[]
  vexoraAimed?: Element | null
}

/** Between two heights of the window as it stood then, that picture shows something that is out of sight. */
export interface StepOutOfSight {
  number: number
  from: number
  to: number
}

export interface StepToNote {
  number: number
  /** What lies between these heights of the window is in its picture. */
  top: number
  bottom: number
  /** It was on a sheet that lies over the page, and shows that alone. */
  isOver: boolean
}

/** Runs apart, right before a press. */
export function noteStep(
  { number, top, bottom, isOver }: StepToNote,
  { controls, findSettable }: typeof settableParts,
): null {
  const most = 20
  const apart = globalThis as Apart
  const pressed = apart.vexoraAimed ?? null
  let layer = pressed
  while (layer && !/absolute|fixed/.test(getComputedStyle(layer).position))
    layer = layer.parentElement ?? (layer.getRootNode() as Partial<ShadowRoot>).host ?? null
  const isOnTop = ({ one, left, right, top, bottom }: Settable) => {
    const there = document.elementFromPoint((left + right) / 2, (top + bottom) / 2)
    return there !== null && (one.contains(there) || there.contains(one)) && layer?.contains(one) !== false
  }
  const isAmongAlike = (one: Element | null) =>
    one !== null &&
    Array.from(one.parentElement?.children ?? []).filter((other) => other.localName === one.localName).length > 2
  const there = findSettable(controls).filter(({ isFaded }) => !isFaded)
  const seen = there.filter((one) => one.bottom > top && one.top < bottom && (!isOver || isOnTop(one)))
  const isOneOfMany = isAmongAlike(pressed) || isAmongAlike(pressed?.parentElement ?? null)
  const isFixed = layer !== null && getComputedStyle(layer).position === 'fixed'
  const way = pressed?.closest<HTMLAnchorElement>('a[href]')
  const isWay = /^http/.test(way?.href ?? '') && way!.href.split('#')[0] !== location.href.split('#')[0]
  apart.vexoraSteps = [
    ...(apart.vexoraSteps ?? []),
    { number, pressed, layer, isFixed, isOneOfMany, isWay, there, seen },
  ].slice(-most)
  return null
}

/**
 * Runs apart: the steps of which something is out of sight by now, and in no later one of these either. That may be behind “Next” or an arrow, under another tab, or
 * in a part that has closed.
 */
export function stepsOutOfSight(_: unknown, { controls, findSettable }: typeof settableParts): StepOutOfSight[] {
  const { vexoraSteps: all = [] } = globalThis as Apart
  const steps = all.slice(all.findLastIndex(({ isWay }) => isWay) + 1)
  if (steps.length === 0) return []
  const keyOf = ({ under, says }: Settable) => `${under}\n${says}`
  const viewOf = (seen: readonly Settable[]) => ({
    places: new Map(seen.map(({ one, under }) => [one, under])),
    words: new Set(seen.map(keyOf)),
  })
  const present = findSettable(controls).filter(({ isFaded }) => !isFaded)
  const views = [viewOf(present)]
  // Many a page makes all of it anew with each press, or puts the next step into the same controls.
  const isStillSeen = (one: Settable) =>
    views.some(
      ({ places, words }) =>
        places.get(one.one) === one.under || ((!one.one.isConnected || places.has(one.one)) && words.has(keyOf(one))),
    )
  const isThere = (one: Element | null | undefined) =>
    one?.checkVisibility({ opacityProperty: true, visibilityProperty: true }) === true
  /** A list of which something was chosen: its field shows that. And what had come over the page by itself, such as a notice about cookies. */
  const isPassing = ({ layer, isFixed }: Step) => {
    if (!layer || isThere(layer)) return false
    const first = steps.findIndex((one) => one.layer === layer)
    const wasThere = steps[first - 1]?.there.some(({ one }) => layer.contains(one)) ?? true
    if (wasThere) return isFixed
    return isThere(steps[first - 1]!.pressed) && steps.findLast((one) => one.layer === layer)!.isOneOfMany
  }
  const isNotice = (one: Element) => {
    let around: Element | null = one
    while (around && getComputedStyle(around).position !== 'fixed') around = around.parentElement
    return around !== null || one.closest('[role=status], [role=alert], [aria-live]') !== null
  }
  /** What the press has taken away, as from a basket, isn't set any more. Nothing has come in its place. */
  const isTakenAway = (step: Step, gone: readonly Settable[]) => {
    const words = new Set(step.there.map(({ says }) => says))
    const next = steps[steps.indexOf(step) + 1]?.there ?? present
    const isNew = ({ one, says }: Settable) => !words.has(says) && !isNotice(one)
    const isLeft = ({ one }: Settable) => one.isConnected && !present.some((other) => other.one === one)
    return !next.some(isNew) && !gone.some(isLeft)
  }
  const beside = 100
  const matter: StepOutOfSight[] = []
  for (const step of steps.toReversed()) {
    const gone = isPassing(step) ? [] : step.seen.filter((one) => !isStillSeen(one))
    if (gone.length === 0) continue
    if (isTakenAway(step, gone)) {
      // Nor is it in the steps before.
      views.push(viewOf(gone))
      continue
    }
    // Plain text beside it is as good as gone, too: up to what is still there.
    const [top, bottom] = [Math.min(...gone.map((one) => one.top)), Math.max(...gone.map((one) => one.bottom))]
    const from = Math.max(top - beside, ...step.seen.map((one) => one.bottom).filter((end) => end <= top))
    const to = Math.min(bottom + beside, ...step.seen.map((one) => one.top).filter((start) => start >= bottom))
    matter.unshift({ number: step.number, from, to })
    views.push(viewOf(step.seen))
  }
  return matter
}
