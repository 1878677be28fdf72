import { isOldPrice } from '../gate/said-lines'
import { type Box, bottomOf, endOf, middleOf } from './boxes'
import type { Piece } from './drawn-element'
import type { Control } from './page-rows'

/** In letters. A card that is one link reads like any text, and stands in no brackets. */
const longestName = 200

/** A text as somebody sees it: some signs in it strike out the letter before them, and others let it run from right to left. */
export function asDrawn(text: string, runs: string): string {
  const isTurned =
    runs === 'rtl'
      ? /[\p{scx=Latn}\p{scx=Cyrl}\p{scx=Grek}]|^\P{L}*$/u
      : runs === 'ltr'
        ? /[\p{scx=Hebr}\p{scx=Arab}]/u
        : null
  const straight = isTurned?.test(text) ? turned(text) : text
  if (!/[\u0335-\u0338\u20d2-\u20e5\u202a-\u202e]/.test(straight)) return straight
  return straight
    .replace(/\u202e([^\u202c]*)\u202c?/g, (_, inner: string) => turned(inner))
    .replace(/[\u202a-\u202e]/g, '')
    .replace(/(?:[\p{L}\p{N}'’]\p{M}*[\u0335-\u0338\u20d2\u20d3\u20e5]\p{M}*\s?)+/gu, (struck) => {
      const words = struck.replace(/[\u0335-\u0338\u20d2\u20d3\u20e5]/g, '')
      return words.replace(/\S(?:.*\S)?/s, '~~$&~~')
    })
}
const turned = (text: string) => [...text].reverse().join('')

/** The words of a cell: “~~struck out~~”, and what can be pressed in “[brackets]”, but for links in a text. */
export function wordsOf(parts: readonly (Piece | string)[], marksOf: (control: Control) => string): string {
  interface Group {
    control: Control | undefined
    isStruck: boolean
    tone: string
    text: string
  }
  const groups: Group[] = []
  for (const part of parts) {
    const {
      text,
      control,
      isStruck,
      tone = '',
    } = typeof part === 'string' ? { text: part, control: undefined, isStruck: false } : part
    const last = groups.at(-1)
    const isSame = last && last.control === control && last.isStruck === isStruck && last.tone === tone
    if (last && (!text.trim() || isSame)) last.text += text
    else groups.push({ text, control, isStruck, tone })
  }
  const plain = groups.filter(({ control }) => !control || control.holdsOthers).map(({ text }) => text)
  const isText = (plain.join(' ').match(/\p{L}{2,}|\p{Lo}/gu) ?? []).length > 3
  const isNamed = ({ isHere, holdsOthers, letters, name }: Control) =>
    isHere || (!holdsOthers && letters <= longestName && !(name === 'a' && isText))
  let told = ''
  for (const [at, { control, isStruck, tone, text: said }] of groups.entries()) {
    const text = tone ? said.replace(/\s*$/, (end) => ` {${tone}}${end}`) : said
    const words = isStruck && !isOldPrice(said) ? text.replace(/\S(?:.*\S)?/s, '~~$&~~') : text
    const [begins, ends] = [groups[at - 1]?.control !== control, groups[at + 1]?.control !== control]
    if (!control || !isNamed(control)) told += words
    else {
      const state = begins && control.state ? `${control.state} ` : ''
      const end = /\s*$/.exec(words)![0]
      const start = begins ? `${/^\s*/.exec(words)![0]}[${state}` : ''
      told += `${start}${begins ? words.trimStart() : words}`.slice(0, ends && end ? -end.length : undefined)
      if (ends) told += `${marksOf(control)}]${end}`
    }
  }
  return told.replace(/\s+/g, ' ').trim()
}

/** Splits a text into what somebody sees of it, and what its box cuts off. */
export function cutBy(clip: Box, piece: Piece): Piece[] {
  const { box, text } = piece
  const isBeyond = middleOf(box) < clip[1] || middleOf(box) > bottomOf(clip) || endOf(box) <= clip[0]
  const seen = isBeyond ? 0 : (endOf(clip) - box[0]) / Math.max(1, box[2])
  const most = Math.max(0, Math.floor(text.length * seen))
  if (seen >= 0.98) return [piece]
  if (most === 0) return [{ ...piece, isCut: true }]
  return [
    { ...piece, text: text.slice(0, most) },
    { ...piece, text: text.slice(most), isCut: true },
  ]
}

/** The headings of narrow columns are often slanted and lean over the next ones. Each belongs to the column at its lower end, which this gives. */
export function footOf([x, y, width, height]: Box, slope: number): Box {
  const line = Math.min(width, 24)
  return slope === 0 ? [x, y, width, height] : [slope < 0 ? x : x + width - line, y, line, height]
}
