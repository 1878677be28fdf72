import type { Settable, settableParts } from './what-can-be-set'

/** What was to be seen as something was pressed in this page. */
interface Step {
  number: number
  isByHand: boolean
  pressed: Element | null
  /** What the control lies in, over the page, such as the list of a field. */
  layer: Element | null
  isFixed: boolean
  isOneOfMany: boolean
  goesOn: boolean
  /** It was pressed in one of these, which are alike. */
  rows: Set<Element>
  /** All that was on the page, and what of it is in the picture. */
  there: Settable[]
  seen: Settable[]
}
/** The control that is meant is noted by `partAround`. */
export interface Apart {
  vexoraSteps?: Step[]
  vexoraAimed?: Element | null
}

/** Something that stood in a page, in pixels of the window. `under` and `says` as in `Settable`. */
export interface Stood extends Pick<Settable, 'under' | 'says' | 'weight' | 'top' | 'bottom'> {
  /** It is set for all of the page: in no row like the one that was pressed, and not in its menu. */
  isForAll?: boolean
  /** It goes with the row in which something was pressed, as in a basket. */
  isInRow?: boolean
}

export interface View {
  seen: Stood[]
  /** Of the address of its page. */
  path: string
}

/** What is known of a step once its page has gone. */
export interface StepNoted extends View {
  /** It was pressed in one of several rows, cards or buttons that are alike, which has these words. */
  row: string
  /** It leads to another page, though its document may stay. */
  isWay: boolean
  /** It belongs to the site and not to this page. */
  isInMenu: boolean
  isSearch: boolean
  /** What lies over the page, and holds the control, says this. */
  over: string
  /** What is set there, each in the words beside it. The other answers to a notice, of which one is drawn larger, aren't. */
  setOver: string[]
  /** Some box there has its tick. */
  isTicked: boolean
}

/** What is in sight, and the steps of this page of which something isn't, with the places of that in their own `seen`. */
export interface OutOfSight extends View {
  steps: { number: number; gone: number[] }[]
  /** All steps that this document knows. */
  known: number[]
}

export interface StepToNote {
  number: number
  /** What lies between these heights of the window is in its picture. */
  top: number
  bottom: number
  /** It was on a sheet that lies over the page, and shows that alone. */
  isOver: boolean
  /** It is called “Next”, and so takes nothing out of a basket. */
  goesOn: boolean
  /** The user does something there themselves, of which there is no picture. */
  isByHand?: boolean
}

/** What they change there is no longer as it was in an earlier step. */
export const byHand: StepToNote = {
  ...{ number: 0, top: -100_000, bottom: 100_000 },
  ...{ isOver: false, goesOn: true, isByHand: true },
}

/** Runs apart, right before a press. */
export function noteStep(
  { number, top, bottom, isOver, goesOn, isByHand = false }: StepToNote,
  { controls, findSettable, othersLike }: typeof settableParts,
): StepNoted {
  const most = { steps: 40, seen: 300 }
  const apart = globalThis as Apart
  const pressed = (!isByHand && apart.vexoraAimed) || null
  const above = (one: Element) => one.parentElement ?? (one.getRootNode() as Partial<ShadowRoot>).host ?? null
  let layer = pressed
  // A row that its list puts in its place is none.
  const isLayer = (one: Element) =>
    /absolute|fixed/.test(getComputedStyle(one).position) && othersLike(one, pressed!).length === 0
  while (layer && !isLayer(layer)) layer = above(layer)
  const isOnTop = ({ one, left, right, top, bottom }: Settable) => {
    const there = document.elementFromPoint((left + right) / 2, (top + bottom) / 2)
    return there !== null && (one.contains(there) || there.contains(one)) && layer?.contains(one) !== false
  }
  const siblingsOf = (one: Element | null) =>
    Array.from(one?.parentElement?.children ?? []).filter((other) => other.localName === one!.localName)
  const typeOf = (one: Element) => (one as Partial<HTMLButtonElement>).type
  const there = findSettable(controls).filter(({ isFaded }) => !isFaded)
  const seen = there
    .filter((one) => one.bottom > top && one.top < bottom && (!isOver || isOnTop(one)))
    .slice(0, most.seen)
  // “Ready” may stand in the last of several lines, and is no choice.
  const hasAlike = (row: Element | null) =>
    siblingsOf(row).filter((one) => one.querySelector(pressed!.localName) !== null).length > 2
  const isOneOfMany =
    !goesOn &&
    (siblingsOf(pressed).length > 2 ||
      (pressed?.parentElement?.childElementCount === 1 && hasAlike(pressed.parentElement)))
  const isFixed = layer !== null && getComputedStyle(layer).position === 'fixed'
  const rows = new Set<Element>()
  for (let one = pressed; one; one = above(one)) {
    // “Search” is none of the buttons that it stands beside.
    const alike = () => siblingsOf(one).filter((other) => other !== one && typeOf(other) === typeOf(pressed!))
    const others = one === pressed ? alike() : othersLike(one, pressed!)
    if (others.length > 0) for (const other of [one, ...others]) rows.add(other)
  }
  const before = apart.vexoraSteps ?? []
  const last = before.at(-1)
  // Each letter that they type is one, and together they are one step.
  const isMore = isByHand && last?.isByHand
  const isNew = ({ one, under }: Settable) => !seen.some((other) => other.one === one && other.under === under)
  const all = isMore ? [...last.seen.filter(isNew), ...seen] : seen
  const step = { number, isByHand, pressed, layer, isFixed, isOneOfMany, goesOn, rows, there, seen: all }
  apart.vexoraSteps = [...(isMore ? before.slice(0, -1) : before), step].slice(-most.steps)

  const lettersOf = (one: Element) => (one.textContent ?? '').replace(/\P{L}+/gu, ' ').trim()
  let row = pressed
  const isRow = (one: Element) =>
    lettersOf(one) !== '' && (one === pressed ? siblingsOf(one).length > 2 : othersLike(one, pressed!).length > 0)
  while (row && !isRow(row)) row = above(row)
  let own = pressed && above(pressed)
  while (own && othersLike(own, pressed!).length === 0) own = above(own)
  const way = pressed?.closest<HTMLAnchorElement>('a[href]')
  const isWay = /^http/.test(way?.href ?? '') && way!.href.split('#')[0] !== location.href.split('#')[0]
  const form = pressed?.closest('form')
  const fields = Array.from(form?.elements ?? []).filter(
    (one) => one.localName !== 'button' && one.checkVisibility() && !one.matches('[type=submit], [type=image]'),
  )
  const isSearch = fields.length === 1 && fields[0]!.matches('[type=search], [name=q], search *, [role=search] *')
  // Some keep all of their page in such a layer.
  const inLayer = isFixed ? there.filter(({ one }) => layer!.contains(one)).length : 0
  const wordsBeside = (one: Element) => {
    let around: Element | null = one
    while (around && around !== layer && lettersOf(around) === '') around = above(around)
    return (around?.textContent ?? '').trim().slice(0, 100)
  }
  const setOver = seen.flatMap(({ one, weight }) =>
    weight === 2 && one !== pressed && one.parentElement !== pressed?.parentElement && layer?.contains(one)
      ? wordsBeside(one)
      : [],
  )
  const menus = 'header, nav, footer, [role=navigation]'
  const isInRow = (one: Element | null): boolean => one !== null && (rows.has(one) || isInRow(above(one)))
  // How often something comes may be set beside the only field, a postcode.
  const isInSearch = (one: Element) =>
    isSearch && one !== pressed && !fields.includes(one) && form?.contains(one) === true
  const isForAll = ({ one, weight }: Settable) =>
    weight === 2 && (isInSearch(one) || (!one.closest(menus) && !isInRow(one)))
  return {
    seen: seen.map((one) => {
      const { under, says, weight, top, bottom } = one
      const place = { ...(isForAll(one) && { isForAll: true }), ...(own?.contains(one.one) && { isInRow: true }) }
      return { under, says, weight, top, bottom, ...place }
    }),
    path: location.pathname,
    row: row ? lettersOf(row).slice(0, 200) : '',
    isWay,
    isInMenu: pressed?.closest(menus) !== null,
    isSearch,
    over: isFixed && inLayer < there.length * 0.9 ? lettersOf(layer!).slice(0, 300) : '',
    setOver,
    isTicked: seen.some(({ one }) => one.matches('input:checked, [aria-checked=true]')),
  }
}

/**
 * Runs apart: the steps of which something is out of sight by now, and in no later one of these either. That may be behind “Next” or an arrow, under another tab, or
 * in a part that has closed.
 */
export function stepsOutOfSight(_: unknown, { controls, findSettable }: typeof settableParts): OutOfSight {
  const { vexoraSteps: steps = [] } = globalThis as Apart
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
  /** A part of the page that has gone with what was pressed in it. */
  const goneWith = ({ pressed, layer, rows }: Step) => {
    if (layer && !isThere(layer)) return layer
    let part = pressed
    while (part?.parentElement) part = part.parentElement
    return part && part !== pressed && !part.isConnected && !rows.has(part) ? part : null
  }
  /** A notice is only answered, and of a thing one only sets how many. But many a part asks how often it is to come, and has set that already. */
  const isAsking = ({ pressed, seen }: Step, part: Element | null) => {
    const others = seen.filter(({ one, weight }) => weight > 0 && one !== pressed && part?.contains(one))
    const isChoice = ({ one, weight }: Settable) =>
      weight === 2 && (one.matches(':checked') || !one.matches('input, select, textarea'))
    return others.length > 1 && others.some(isChoice)
  }
  /** A list of which something was chosen: its field shows that. And what had come over the page by itself, such as a notice about cookies. */
  const isPassing = ({ layer, isFixed }: Step) => {
    if (!layer || isThere(layer)) return false
    const first = steps.findIndex((one) => one.layer === layer)
    const wasThere = steps[first - 1]?.there.some(({ one }) => layer.contains(one)) ?? true
    const last = steps.findLast((one) => one.layer === layer)!
    if (wasThere) return isFixed && !isAsking(last, layer)
    return isThere(steps[first - 1]!.pressed) && last.isOneOfMany && !isMoreSet(last)
  }
  /** Where one has chosen a day, “a whole day” may be set as well. What is typed or ticked stands in the words of the question. */
  const isMoreSet = ({ pressed, layer, seen }: Step) => {
    const alikeBeside = (one: Element) =>
      Array.from(one.parentElement?.children ?? []).filter((other) => other.localName === one.localName).length > 2
    let list = pressed && alikeBeside(pressed) ? pressed.parentElement : (pressed?.parentElement?.parentElement ?? null)
    while (list && list !== layer && alikeBeside(list)) list = list.parentElement
    return seen.some(
      ({ one, weight }) =>
        weight === 2 && layer?.contains(one) && !list?.contains(one) && !one.matches('input, select, textarea'),
    )
  }
  const isNotice = (one: Element) => {
    let around: Element | null = one
    while (around && getComputedStyle(around).position !== 'fixed') around = around.parentElement
    return around !== null || one.closest('[role=status], [role=alert], [aria-live]') !== null
  }
  /** What the press has taken away, as from a basket, isn't set any more. Nothing has come in its place. */
  const isTakenAway = (step: Step, gone: readonly Settable[]) => {
    const part = goneWith(step)
    if (step.goesOn || (part && (step.isOneOfMany ? isMoreSet(step) : isAsking(step, part)))) return false
    const words = new Set(step.there.map(({ says }) => says))
    const next = steps[steps.indexOf(step) + 1]?.there ?? present
    const isNew = ({ one, says }: Settable) => !words.has(says) && !isNotice(one)
    const isLeft = ({ one }: Settable) => one.isConnected && !present.some((other) => other.one === one)
    return !next.some(isNew) && !gone.some(isLeft)
  }
  const matter: OutOfSight['steps'] = []
  for (const step of steps.toReversed()) {
    const gone = isPassing(step) ? [] : step.seen.filter((one) => !isStillSeen(one))
    if (gone.length === 0) continue
    const isTaken = isTakenAway(step, gone)
    if (!isTaken) matter.unshift({ number: step.number, gone: gone.map((one) => step.seen.indexOf(one)) })
    // What was taken away isn't in the steps before, either.
    views.push(viewOf(isTaken ? gone : step.seen))
  }
  return {
    steps: matter,
    known: steps.map(({ number }) => number),
    seen: present.map(({ under, says, weight, top, bottom }) => ({ under, says, weight, top, bottom })),
    path: location.pathname,
  }
}
