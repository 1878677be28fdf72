/*
 * Turns what is laid out around one control into short notes in braces, in the order above, below,
 * left, right and looks. Each cell of the rows is first split into groups of words with boxes of
 * their own, which are then sorted by where they lie against the control marked `isHere`. Its
 * looks are told apart from the rows, by holding it against the other controls of its name.
 * Nothing is kept between calls, and without a marked control there are no notes.
 */
import { type Box, besideShare, bottomOf, boxAround, centreOf, endOf, middleOf } from './boxes'
import { toneOf } from './looks-of-controls'
import { betweenLines, type Cell, type Control, type Piece, type Row } from './page-rows'

/**
 * `above`, `below` and `beside` count different texts, `letters` cuts each of them, and `far` is
 * in pixels, for what stands below.
 */
const most = { above: 4, below: 2, beside: 3, letters: 200, far: 80 }

interface Words<Part extends Piece> {
  text: string
  box: Box
  area: Box
  control: Control | undefined
  row: Row<Part>
  cell: Cell<Part>
}

/**
 * What stands straight above, below and beside the control where something is done, without others of its kind. In a long table or a plan full of
 * seats hardly anybody finds that in the text alone.
 */
export function notesOn<Part extends Piece>(
  rows: readonly Row<Part>[],
  controls: readonly Control[],
  nameOf: (colour: string) => string,
  tell: (parts: Cell<Part>['parts']) => string,
): string[] {
  const here = controls.find(({ isHere }) => isHere)
  if (!here) return []
  const { box } = here
  // The height has to be close too: for a control 40 high, another of its name counts if it is
  // between 28 and 52.
  const isAlike = (one: Control | undefined) =>
    one !== undefined && !one.isHere && one.name === here.name && Math.abs(one.box[3] - box[3]) < box[3] * 0.3
  const isOfKind = (one: Control) => one.isHere === true || isAlike(one)
  const holdsAlike = ({ parts }: Cell<Part>) => parts.some((part) => typeof part !== 'string' && isAlike(part.control))
  const all = rows.flatMap((row) => row.cells.flatMap((cell) => wordsIn(row, cell, tell, isOfKind)))
  const own = all.filter(({ control }) => control?.isHere)
  const ownRows = new Set(own.map(({ row }) => row))
  const ownCells = new Set(own.map(({ cell }) => cell))
  const others = all.filter(({ control, text }) => !control?.isHere && !isAlike(control) && text)
  // Either the area reaches across the control's centre, as a wide heading does, or the words have
  // their own centre within its width.
  const isInColumn = ({ area, box: one }: Words<Part>) =>
    (area[0] <= centreOf(box) && endOf(area) >= centreOf(box)) ||
    (centreOf(one) >= box[0] && centreOf(one) <= endOf(box))

  const column = others.filter(isInColumn)
  const above = column
    .filter((one) => bottomOf(one.box) <= box[1] + 3)
    .sort((one, other) => bottomOf(other.box) - bottomOf(one.box))
  // The list runs from the nearest upwards, so this is the closest heading. It is kept itself, and
  // what stands above it belongs to another section.
  const heading = above.findIndex(({ row }) => row.mark === '# ')
  // What belongs to others of its kind stands there as well, and only the nearest may be about this one.
  const over = (heading < 0 ? above : above.slice(0, heading + 1)).filter(
    (one, at) => at === 0 || !holdsAlike(one.cell),
  )
  const below = column
    .filter((one) => one.box[1] >= bottomOf(box) - 3 && one.box[1] - bottomOf(box) < most.far)
    .sort((one, other) => one.box[1] - other.box[1])

  /** "×" says little without what its column is called. */
  const named = (one: Words<Part>) => {
    // Three letters in a row speak for themselves, as does one of a script without capitals.
    // Otherwise the last fitting words of another row with several cells serve as head: “12” under
    // “Row” becomes “12 (below “Row”)”.
    const head = /\p{L}{3}|\p{Lo}/u.test(one.text)
      ? undefined
      : others.findLast(
          (other) =>
            other.row !== one.row &&
            other.row.cells.length > 1 &&
            bottomOf(other.box) <= one.box[1] + 3 &&
            /\p{L}{2}|\p{Lo}/u.test(other.text) &&
            other.area[0] <= centreOf(one.box) &&
            endOf(other.area) >= centreOf(one.box),
        )
    return head ? `${one.text} (below “${head.text}”)` : one.text
  }
  // A note may stand beside several rows.
  const isBeside = ({ row, cell, area, box: one }: Words<Part>) =>
    ownRows.has(row)
      ? (ownCells.has(cell) || !holdsAlike(cell)) && (cell.isOwn === true || besideShare(one, box) > 0.3)
      : area[3] > box[3] * 1.5 && area[3] < 1000 && area[1] <= middleOf(box) && bottomOf(area) >= middleOf(box)
  const beside = others.filter((one) => isBeside(one) && (ownRows.has(one.row) || besideShare(one.area, box) > 0.9))
  // Nearest first, as `note` takes from the front. An overlap of up to 3 pixels still counts as
  // beside.
  const left = beside
    .filter((one) => endOf(one.box) <= box[0] + 3)
    .sort((one, other) => endOf(other.box) - endOf(one.box))
  const right = beside.filter((one) => one.box[0] >= endOf(box) - 3).sort((one, other) => one.box[0] - other.box[0])

  // The set drops repeated texts before they count. Braces within the words become spaces, so that
  // only the note's own ones mark where it begins and ends.
  const note = (where: string, words: readonly Words<Part>[], count: number) => {
    const told = new Set<string>()
    for (const one of words) if (told.size < count) told.add(named(one).slice(0, most.letters))
    const text = [...told].join(betweenLines).replace(/[{}\s]+/g, ' ')
    return text ? [`{${where} HERE: ${text.trim()}}`] : []
  }
  // Looks are compared with all of that name, whatever their height: `isAlike` would leave out the
  // very ones that make this one large or small.
  return [
    ...note('straight above', over, most.above),
    ...note('straight below', below, most.below),
    ...note('left of', left, most.beside),
    ...note('right of', right, most.beside),
    ...looksOf(
      here,
      controls.filter((one) => one !== here && one.name === here.name),
      nameOf,
    ),
  ]
}

function wordsIn<Part extends Piece>(
  row: Row<Part>,
  cell: Cell<Part>,
  tell: (parts: Cell<Part>['parts']) => string,
  isApart: (control: Control) => boolean,
): Words<Part>[] {
  // A link in a text is a part of that.
  const isText = !cell.parts.some((part) => typeof part !== 'string' && part.control && isApart(part.control))
  // Without a control of the kind, only a new line parts the words. With one, each change of
  // control does too, so “Row 5” and the button after it get separate boxes.
  const groups: { first: Part; parts: Cell<Part>['parts'] }[] = []
  let isNew = true
  for (const part of cell.parts) {
    const last = groups.at(-1)
    if (typeof part === 'string') {
      isNew ||= part === betweenLines
      last?.parts.push(' ')
    } else if (last && !isNew && (isText || last.first.control === part.control)) last.parts.push(part)
    else groups.push({ first: part, parts: [part] })
    if (typeof part !== 'string') isNew = false
  }
  return groups.map(({ first, parts }) => {
    // Strings have no box, but each group begins with a part that has one, so there is always
    // something to measure.
    const box = boxAround(parts.flatMap((part) => (typeof part === 'string' ? [] : [part.box])))
    // Words alone in their cell stand for all of it, even where they fill only a corner. Several
    // groups would otherwise all claim the same area.
    const area = groups.length === 1 ? cell.area : box
    return { text: tell(parts), box, area, control: first.control, row, cell }
  })
}

/** A page may say what red ones do, or large ones, or those with a frame. */
function looksOf(here: Control, others: readonly Control[], nameOf: (colour: string) => string): string[] {
  if (others.length === 0) return []
  const colourOf = (one: Control) => toneOf(one, nameOf)
  const colours = [...new Set(others.map(colourOf))].filter((name) => name && name !== colourOf(here)).slice(0, 5)
  // A sign that all the others have as well tells nothing, so it is left out.
  const signs = here.look.signs.filter((name) => others.some(({ look }) => !look.signs.includes(name)))
  const lacking = [...new Set(others.flatMap(({ look }) => look.signs))].filter(
    (name) => !here.look.signs.includes(name),
  )
  const heights = others.map(({ box }) => box[3]).sort((one, other) => one - other)
  // The middle height, or the upper of two: 20 and 40 give 40. Then above 60 is large and below 26
  // small.
  const usual = heights[Math.floor(heights.length / 2)]!
  const size = here.box[3] > usual * 1.5 ? 'large' : here.box[3] < usual * 0.65 ? 'small' : ''
  const isOther = others.some((one) => colourOf(one) !== colourOf(here))
  const own = [isOther ? colourOf(here) : '', size, ...signs].filter(Boolean)
  const rest = [...colours, ...lacking]
  // With no difference found there is no note. If only the others have something special, this one
  // is still called plain or with a picture.
  return own.length + rest.length > 0
    ? [
        `{look of HERE: ${own.join(', ') || (here.look.hasImage ? 'with a picture' : 'plain')}${rest.length > 0 ? `; of others there: ${rest.join(', ')}` : ''}}`,
      ]
    : []
}
