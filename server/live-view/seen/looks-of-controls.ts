import { filtered, isClear, nameOfColour } from './colour-names'
import type { Look } from './drawn-looks'
import type { Control } from './page-rows'

/** Of controls in one row. */
const mostBeside = 20

export const isStrong = (colour: string): boolean => !/^(?:white|grey|black)?$/.test(colour)

/** In which colours it is seen: its own, or that of its row, which a white one only lies on. */
export function coloursOf(look: Look, row: string): Pick<Control, 'colour' | 'row'> {
  const own = nameOfColour(look.fill)
  const isFilled = !isClear(look.fill)
  const behind = isStrong(nameOfColour(row)) ? row : ''
  const around = isStrong(nameOfColour(look.frame)) ? look.frame : isFilled ? '' : behind
  const colour = own === 'white' || !own || (!isStrong(own) && around) ? around : look.fill
  return { colour, row: isFilled && !isStrong(own) ? behind : '' }
}

/** “Red ones are booked”: the red words may stand in a box of their own within the control. */
export function noteText(control: Control, text: string, look: Look, filters: string): void {
  control.letters += text.length
  if (text.length <= control.longest) return
  control.longest = text.length
  const signs = new Set([...control.look.signs.filter((sign) => !/^(?:bold|slanted)$/.test(sign)), ...look.signs])
  control.look = { ...control.look, ink: filtered(look.ink, filters), signs: [...signs] }
}

/** What somebody calls it there. */
export function toneOf({ colour, row, look }: Control, nameOf: (colour: string) => string): string {
  const [fill, ink] = [nameOf(colour), nameOf(look.ink)]
  // What is grey is often full, and black letters are as all others.
  const own = isStrong(fill) || !isStrong(ink) ? fill || (ink === 'grey' ? ink : '') : ink
  return [own, row && `on ${nameOf(row)}`].filter(Boolean).join(' ')
}

/** What is told of each: its colour where others have another one, and what else tells it from those beside it. */
export function marksAmong(
  controls: readonly Control[],
  nameOf: (colour: string) => string,
): (control: Control) => string {
  const tintOf = ({ colour, row }: Control) => nameOf(colour) || (row && `on ${nameOf(row)}`)
  const tints = new Map<string, Set<string>>()
  for (const one of controls) tints.set(one.name, (tints.get(one.name) ?? new Set()).add(tintOf(one)))
  // Of two that stand side by side the bold one may be on.
  const rowOf = ({ name, box }: Control) => `${name} ${Math.round(box[1])}`
  const besides = new Map<string, Control[]>()
  for (const one of controls) besides.set(rowOf(one), [...(besides.get(rowOf(one)) ?? []), one].slice(-mostBeside))
  for (const row of besides.values()) believeWhatIsSeen(row.filter(({ isSaid }) => isSaid))
  return (control) => {
    const row = besides.get(rowOf(control))!
    const own = control.look.signs.filter((sign) => row.some((other) => !other.look.signs.includes(sign)))
    const tint = tints.get(control.name)!.size > 1 ? tintOf(control) : ''
    const marks = [tint, ...own, control.isHere ? 'HERE' : ''].filter(Boolean)
    return marks.length > 0 ? ` {${marks.join(', ')}}` : ''
  }
}

/**
 * Of two tabs the one that is filled is on for whoever looks at them, and many a page forgets to say so in its markup. Where that says something else, only their
 * looks are told.
 */
function believeWhatIsSeen(choices: readonly Control[]): void {
  const isFilled = ({ look, lies }: Control) => !isClear(look.fill) && nameOfColour(look.fill) !== lies
  const weightOf = (one: Control) =>
    Number(isFilled(one)) + one.look.signs.filter((sign) => /^(?:bold|underlined)$/.test(sign)).length
  const on = choices.filter(({ state }) => state === '☑')
  const most = Math.max(...on.map(weightOf))
  if (on.length === 0 || !choices.some((one) => weightOf(one) > most)) return
  for (const one of choices) {
    one.state = ''
    if (isFilled(one)) one.look = { ...one.look, signs: ['filled', ...one.look.signs] }
  }
}
