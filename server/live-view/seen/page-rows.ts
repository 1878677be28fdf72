import { hasSign } from '../gate/said-lines'
import { aboveShare, type Box, besideShare, bottomOf, boxAround, endOf, isSamePlace, middleOf, touches } from './boxes'
import { isClear } from './colour-names'
import type { Look, Role } from './drawn-looks'

/** What can be pressed, chosen or written in. */
export interface Control extends Role {
  name: string
  box: Box
  /** As its words are written. */
  look: Look
  /** Its own, or that of its row. */
  colour: string
  /** The colour of that, where it has none itself and hides it. */
  row: string
  /** What the colour that it lies on is called. */
  lies: string
  letters: number
  /** Of its longest text. */
  longest: number
  /** What has a higher one lies over it. */
  layer: number
  holdsOthers?: true
  /** As a switch has one. */
  hasKnob?: true
  /** Where that of a slider is. */
  knob?: Box
}

/** Of a text what stands in one line. */
export interface Piece {
  text: string
  box: Box
  control: Control | undefined
  /** Its box holds several lines. */
  isWrapped?: boolean | undefined
}

/** An element that has a place of its own, with all that is in it. */
export interface Block<Words extends Piece> {
  name: string
  box: Box
  look: Look
  items: (Line<Words> | Block<Words>)[]
  /** Or it lies in one that is. */
  isInColumns?: boolean
  /** What a frame says, line by line. */
  told?: readonly string[]
}
export type Line<Words extends Piece> = (Words | Block<Words>)[]

/** What stands together. */
export interface Cell<Words extends Piece> {
  parts: (Words | string)[]
  box: Box
  /** How far it reaches: an hour may stand beside four rows. */
  area: Box
  /** If all of it belongs to one. */
  control?: Control | undefined
  /** It lies in the line as a box of its own. */
  isBox?: true
  /** Of a table. */
  isOwn?: true
}

export interface Row<Words extends Piece> {
  cells: Cell<Words>[]
  box: Box
  depth: number
  /** "# ", "- " */
  mark: string
  /** It stands there as it is. */
  told?: string
  above?: readonly Edge[]
  below?: readonly Edge[]
  isStaying?: true
  /** The table that it is in. */
  table?: Box
}

/** A line between two parts, or a frame around several things. */
export interface Edge {
  told: string
  /** Those that come again and again only set things apart. */
  kind: string
}

const most = { inCell: 300, inRow: 900, rows: 8, line: 80, item: 12, depth: 6, layers: 100 }
export const betweenLines = ' / '

/** All that is in a block as it lies there: what stands side by side is in one row, and what is above comes first. */
export function rowsIn<Words extends Piece>(root: Block<Words>, isSeen: (piece: Words) => boolean): Row<Words>[] {
  type Group = { rows: Row<Words>[]; box: Box; block: Block<Words> }
  const groupOf = (rows: Row<Words>[], block: Block<Words>): Group => ({
    ...{ rows, block },
    box: rows.length === 1 ? rows[0]!.box : boxAround(rows.map(({ box }) => box)),
  })

  /** What lies somewhere else than its block is told there. */
  function rowsOf(block: Block<Words>): { rows: Row<Words>[]; away: Group[] } {
    if (block.told)
      return { rows: block.told.map((told) => ({ ...rowOf<Words>([], block.box), told })), away: [] as Group[] }
    const curve = onCurve(block, isSeen)
    if (curve) return { rows: [rowOf([curve])], away: [] }
    const found: Group[] = []
    for (const item of block.items) {
      const own = Array.isArray(item) ? null : item
      const { rows, away } = own ? rowsOf(own) : rowsOfLine(item as Line<Words>, block)
      found.push(...away)
      if (rows.length > 0) found.push(groupOf(rows, own ?? block))
    }
    const isAway = ({ box, block: own }: Group) => own !== block && !isWindow(own) && isOutside(box, block)
    const away = block === root ? [] : found.filter(isAway)
    const rows = stack(away.length > 0 ? found.filter((one) => !away.includes(one)) : found, block)
    const told = withEdges(rows, block)
    return { rows: block.name === 'table' ? told.map((row) => ({ ...row, table: block.box })) : told, away }
  }

  function rowsOfLine(line: Line<Words>, block: Block<Words>): { rows: Row<Words>[]; away: Group[] } {
    const away: Group[] = []
    const all: (Cell<Words> | Group)[] = []
    const cells: Cell<Words>[] = []
    let isBroken = false
    for (const one of line) {
      if ('items' in one) {
        const inner = rowsOf(one)
        away.push(...inner.away)
        if (inner.rows.length === 0) continue
        isBroken ||= inner.rows.length > 1 || one.look.isCell || inner.rows[0]!.told !== undefined
        all.push(groupOf(inner.rows, one))
        cells.push(...inner.rows[0]!.cells.map((cell) => ({ ...cell, isBox: true as const })))
      } else if (isSeen(one)) {
        const last = cells.at(-1)
        const isBlank = !one.text.trim()
        if (isBlank && last) last.parts = [...last.parts, ' ']
        else if (last && !last.isBox && last.control === controlOf(one)) {
          last.parts.push(one)
          last.box = boxAround([last.box, one.box])
        } else if (!isBlank) {
          const cell = cellOf(one)
          cells.push(cell)
          all.push(cell)
        }
      }
    }
    if (cells.length === 1 && !isBroken) cells[0]!.area = cells[0]!.isBox ? cells[0]!.area : block.box
    const groups = () => all.map((one) => ('rows' in one ? one : groupOf([rowOf([one])], block)))
    const rows = isBroken ? stack(groups(), block) : cells.length > 0 ? inLine(cells, groups, block) : []
    return { rows, away }
  }

  /** Plain text stays as it is written, and buttons, days or seats lie side by side. */
  function inLine(cells: Cell<Words>[], groups: () => Group[], block: Block<Words>): Row<Words>[] {
    const isText = cells.some((one) => !one.control && !one.isBox && /\p{L}{2}|\p{Lo}|\p{N}/u.test(lettersOf(one)))
    const pieces = cells.flatMap(({ parts }) =>
      parts.filter((part): part is Words => typeof part !== 'string' && part.text.trim() !== ''),
    )
    const isOneLine = pieces.every(({ box, isWrapped }) => !isWrapped && besideShare(box, pieces[0]!.box) > 0.4)
    if (!isOneLine && !isText && cells.some(({ control }) => control)) return stack(groups(), block)
    const isLeftward = /[\p{scx=Hebr}\p{scx=Arab}]/u.test(cells.map(lettersOf).join(''))
    const lying = isOneLine && !isLeftward ? cells.toSorted((one, other) => one.box[0] - other.box[0]) : cells
    const isMoved = lying.some((one, at) => one !== cells[at])
    const found: Cell<Words>[] = []
    for (const cell of lying) {
      const last = found.at(-1)
      const gap = last ? cell.box[0] - endOf(last.box) : 0
      const isApart =
        isOneLine && !isLeftward && (gap > cell.box[3] * 1.2 || (!isText && (last?.control || cell.control)))
      if (!last || isApart) found.push(cell)
      else found[found.length - 1] = joined(last, cell, isMoved || cell.isBox || last.isBox)
    }
    // Between links often stands a mere bar.
    const saying = found.filter((one) => one.control || /[\p{L}\p{N}]/u.test(lettersOf(one)) || hasSign(lettersOf(one)))
    const told = saying.length > 0 ? saying : found
    return [rowOf(told.map((cell) => ({ ...cell, parts: isLeftward ? cell.parts : inOrder(cell.parts) })))]
  }

  function stack(groups: Group[], parent: Block<Words>): Row<Words>[] {
    const isStaying = ({ block }: Group) => block !== parent && block.look.isStaying && !/^t[dhr]/.test(block.name)
    const staying = groups.filter(isStaying)
    if (staying.length === 0) return inPlace(groups, parent)
    const kept = staying.flatMap(({ rows }) => rows.map((row) => ({ ...row, isStaying: true as const })))
    return [
      ...kept,
      ...inPlace(
        groups.filter((one) => !isStaying(one)),
        parent,
      ),
    ]
  }

  function inPlace(groups: Group[], parent: Block<Words>): Row<Words>[] {
    if (groups.length < 2) return groups[0]?.rows ?? []
    const isBelow = ({ box }: Group, bottom: number) => box[1] >= bottom - Math.min(12, box[3] * 0.35)
    if (groups.every((one, at) => at === 0 || isBelow(one, bottomOf(groups[at - 1]!.box))))
      return listed(groups, parent)
    if (parent.isInColumns && groups.every((one, at) => at === 0 || goesOn(groups[at - 1]!, one)))
      return groups.flatMap(({ rows }) => rows)
    // Columns of running text are read one by one.
    const isText = ({ rows }: Group) =>
      rows.length === 1 && rows[0]!.cells.length === 1 && lettersOf(rows[0]!.cells[0]!).length > most.line
    if (groups.filter(isText).length > groups.length / 2 && columnsIn(groups).length > 1)
      return sideBySide(groups, parent, true)
    const bands: Group[][] = []
    let bottom = Number.NEGATIVE_INFINITY
    for (const one of groups.toSorted((one, other) => one.box[1] - other.box[1])) {
      const isNext = bands.length === 0 || isBelow(one, bottom)
      if (isNext) bands.push([one])
      else bands.at(-1)!.push(one)
      bottom = isNext ? bottomOf(one.box) : Math.max(bottom, bottomOf(one.box))
    }
    const told = bands.map((band) => (band.length === 1 ? band[0]! : groupOf(sideBySide(band, parent), band[0]!.block)))
    return listed(told, parent)
  }

  /** What comes next stands below it, or at the top of the next column. */
  function goesOn({ rows: before }: Group, { rows }: Group): boolean {
    const [last, next] = [before.at(-1)!.box, rows[0]!.box]
    const isBelow = next[1] >= bottomOf(last) - Math.min(12, next[3] * 0.35)
    return isBelow || (bottomOf(next) <= last[1] && aboveShare(last, next) <= 0)
  }

  function columnsIn(band: Group[]): Group[][] {
    const columns: Group[][] = []
    for (const one of band.toSorted((one, other) => one.box[0] - other.box[0])) {
      const own = columns.find((column) => column.some(({ box }) => aboveShare(box, one.box) > 0.3))
      if (own) own.push(one)
      else columns.push([one])
    }
    return columns
  }

  function sideBySide(band: Group[], parent: Block<Words>, isText = false): Row<Words>[] {
    const columns = columnsIn(band)
    if (columns.length === 1) return layered(band)
    if (parent.look.isFromRight) columns.reverse()
    const sides = columns.map((column) => (column.length === 1 ? column[0]! : groupOf(inPlace(column, parent), parent)))
    if (sides.every(({ rows }) => rows.length === 1 && rows[0]!.told === undefined))
      return [rowOf(phrases(sides.flatMap((one) => (isOneCell(one) ? flat(one) : one.rows[0]!.cells))))]
    const rows = zipped(sides)
    if (rows) return rows
    const letters = sides.map((side) => (side.rows.length <= most.rows ? lettersIn(side) : most.inRow))
    if (!isText && letters.every((sum) => sum <= most.inCell) && letters.reduce((sum, one) => sum + one) <= most.inRow)
      return [rowOf(sides.map(flat))]
    const areLong = sides.filter((side) => side.rows.length > 2).length > 1
    const note = (told: string, { box }: Group) => (areLong ? [{ ...rowOf<Words>([], box), told: `{${told}}` }] : [])
    return [
      ...sides.flatMap((side, at) => [...note(`column ${at + 1} of ${sides.length}`, side), ...side.rows]),
      ...note('end of the columns', sides.at(-1)!),
    ]
  }

  /** Two buttons that belong to one thing. */
  const isOneCell = ({ rows, block }: Group) => {
    const { length } = rows[0]!.cells
    return block.look.isCell || (length > 1 && length < 4 && rows[0]!.cells.every(({ control }) => control))
  }

  /** The names at the left and what belongs to each at the right, where both are lists of their own. */
  function zipped(sides: Group[]): Row<Words>[] | null {
    const isList = ({ rows }: Group) =>
      rows.length > 1 &&
      rows.every(({ cells, told }) => cells.length === 1 && told === undefined && lettersOf(cells[0]!).length < 60) &&
      new Set(rows.map(({ cells }) => cells[0]!.control !== undefined)).size === 1
    if (!sides.every(isList)) return null
    const base = sides.reduce((longest, one) => (one.rows.length > longest.rows.length ? one : longest))
    const all = base.rows.map(({ cells, box }) => ({ cells: [...cells], box }))
    const far = base.box[3] / base.rows.length
    for (const side of sides) {
      if (side === base) continue
      const taken = new Set<number>()
      for (const { cells, box } of side.rows) {
        const distances = all.map((row) => Math.abs(middleOf(row.box) - middleOf(box)))
        const nearest = distances.indexOf(Math.min(...distances))
        if (distances[nearest]! > far || taken.has(nearest)) return null
        taken.add(nearest)
        all[nearest]!.cells.push(...cells)
      }
    }
    const byLeft = (cells: Cell<Words>[]) => cells.toSorted((one, other) => one.box[0] - other.box[0])
    return all.map(({ cells }) => ({ ...rowOf(byLeft(cells)), table: base.box }))
  }

  /** What lies on something else is told where it lies there. */
  function layered(band: Group[]): Row<Words>[] {
    const size = ({ box }: Group) => box[2] * box[3]
    const [largest, ...others] = band.toSorted((one, other) => size(other) - size(one))
    let rows = largest!.rows
    for (const { rows: own, box } of others.slice(0, most.layers)) {
      const [first] = own
      const isCopy = (row: Row<Words>) => isSamePlace(row.box, box) && wordsIn(row) === wordsIn(first!)
      if (own.length === 1 && rows.some(isCopy)) continue
      const isFree = (row: Row<Words>) =>
        row.told === undefined &&
        besideShare(row.box, box) > 0.5 &&
        row.cells.every((cell) => aboveShare(cell.box, box) < 0.1)
      const beside = own.length === 1 && first!.told === undefined ? rows.findIndex(isFree) : -1
      const next = rows.findIndex((row) => middleOf(row.box) > middleOf(box))
      const at = beside >= 0 ? beside : next < 0 ? rows.length : next
      const cells = () => [...rows[at]!.cells, ...first!.cells].toSorted((one, other) => one.box[0] - other.box[0])
      const told = beside >= 0 ? [{ ...rows[at]!, ...rowOf(phrases(cells())), mark: rows[at]!.mark }] : own
      rows = [...rows.slice(0, at), ...told, ...rows.slice(beside >= 0 ? at + 1 : at)]
    }
    return [...rows, ...others.slice(most.layers).flatMap((one) => one.rows)]
  }

  /** One below the other. What stands further in belongs to what is above it. */
  function listed(groups: Group[], parent: Block<Words>): Row<Words>[] {
    const depths = depthsOf(
      groups.map(({ box }) => box),
      groups.every(({ rows }) => rows.length <= 3 && rows.every(({ cells }) => cells.length === 1)),
    )
    const isItem = ({ rows }: Group) => rows.length > 1 && rows.length <= most.item && rows[0]!.told === undefined
    const names = groups.filter(isItem).map(({ block }) => (block === parent ? '' : block.name))
    const isMany = (name: string) =>
      names.filter((one) => one === name).length > (/^(?:li|article|tr)$/.test(name) ? 1 : 2)
    const item = [...new Set(names)].find((name) => name && isMany(name))
    return groups.flatMap((group, at) => {
      const { rows, block } = group
      const isInner = /^[uo]l$/.test(block.name) && parent.name === 'li'
      const isOne =
        item !== undefined && block.name === item && block !== parent && (rows.length === 1 || isItem(group))
      const depth = depths[at]! + Number(isInner)
      if (!isOne && depth === 0) return rows
      return rows.map((row, place) => ({
        ...row,
        depth: Math.min(most.depth, row.depth + depth + Number(isOne && place > 0)),
        mark: isOne && place === 0 ? '- ' : row.mark,
      }))
    })
  }

  const wordsIn = ({ cells }: Row<Words>) => cells.map(lettersOf).join(' ')
  const lettersIn = ({ rows }: Group) =>
    rows.reduce((sum, row) => sum + (row.told === undefined ? wordsIn(row).length : most.inRow), 0)

  function flat({ rows, box, block }: Group): Cell<Words> {
    const own = rows.filter(({ cells }) => cells.length > 0)
    const [first] = own[0]?.cells ?? []
    const isOwn = block.look.isCell ? { isOwn: true as const } : {}
    if (own.length === 1 && own[0]!.cells.length === 1) return { ...first!, area: block.box, ...isOwn }
    const parts = own.flatMap(({ cells }, row) =>
      cells.flatMap((cell, at) => [...(at > 0 ? [' '] : row > 0 ? [betweenLines] : []), ...cell.parts]),
    )
    return { parts, box, area: block.box, ...isOwn }
  }

  return rowsOf(root).rows
}

const rowOf = <Words extends Piece>(cells: Cell<Words>[], box?: Box): Row<Words> => ({
  ...{ cells, depth: 0, mark: '' },
  box: box ?? (cells.length === 1 ? cells[0]!.box : boxAround(cells.map((cell) => cell.box))),
})

/** A card with controls in it reads like any text. */
const controlOf = ({ control }: Piece) => (control?.holdsOthers ? undefined : control)

function cellOf<Words extends Piece>(piece: Words): Cell<Words> {
  const { box } = piece
  const control = controlOf(piece)
  // A button is wider than its words, and a card with a link over all of it holds many.
  const own = control && control.box[3] < box[3] * 3 && control.box[3] > 0 ? control.box : box
  return { parts: [piece], box: own, area: own, control }
}

export const lettersOf = <Words extends Piece>({ parts }: Cell<Words>): string => parts.map(textOf).join('')

function joined<Words extends Piece>(one: Cell<Words>, next: Cell<Words>, isPlaced = false): Cell<Words> {
  const [last, first] = [one.parts.findLast((part) => typeof part !== 'string'), next.parts[0]]
  const areOne = typeof last === 'object' && typeof first === 'object' && isOneWord(last, first)
  return {
    parts: [...one.parts, ...(isPlaced && !areOne ? [' '] : []), ...next.parts],
    box: boxAround([one.box, next.box]),
    area: boxAround([one.area, next.area]),
    ...(one.control === next.control && { control: one.control }),
    ...(next.isBox && { isBox: true }),
  }
}

/** Many a page lets its letters come in one by one, and some have a small board for each. */
const isOneWord = (one: Piece, next: Piece) =>
  (touches(one.box, next.box) && /[\p{L}\p{N}]\p{M}*$/u.test(one.text) && /^[\p{L}\p{N}\p{P}]/u.test(next.text)) ||
  ([one, next].every(({ text }) => /^\p{L}$/u.test(text)) &&
    besideShare(one.box, next.box) > 0.9 &&
    next.box[0] - endOf(one.box) < next.box[3] * 0.3)

/** Words that lie close to one another are read as one text. */
function phrases<Words extends Piece>(cells: Cell<Words>[]): Cell<Words>[] {
  const found: Cell<Words>[] = []
  for (const cell of cells) {
    const last = found.at(-1)
    const isNext =
      last &&
      isPhrase(last) &&
      isPhrase(cell) &&
      cell.box[0] - endOf(last.box) < Math.min(last.box[3], cell.box[3]) * 0.8
    if (!isNext) found.push(cell)
    else found[found.length - 1] = isLeftward(last) ? joined(cell, last, true) : joined(last, cell, true)
  }
  return found
}
const isLeftward = (cell: Cell<Piece>) => /[\p{scx=Hebr}\p{scx=Arab}]/u.test(lettersOf(cell))

/**
 * Of a round stamp each letter has a box of its own, and of a text that goes up and down each word. Where these lie says nothing, and they are read in the
 * order in which they were put there.
 */
function onCurve<Words extends Piece>(block: Block<Words>, isSeen: (piece: Words) => boolean): Cell<Words> | null {
  const parts: (Words | string)[] = []
  const isOfWords = (items: readonly (Words | Block<Words> | Line<Words>)[], isMoved = false): boolean =>
    items.every((one) => {
      if (Array.isArray(one)) return isOfWords(one, isMoved)
      if ('text' in one)
        return parts.push(one) && (!one.text.trim() || (isMoved && !/\S\s+\S/.test(one.text) && !controlOf(one)))
      const { length } = parts
      const isOwn = !one.told && isOfWords(one.items, isMoved || (one !== block && one.look.isMoved))
      // A blank has a box of its own as well, and nothing is drawn there.
      if (parts.length === length || /\p{L}{2}/u.test(textOf(parts.at(-1)!))) parts.push(' ')
      return isOwn
    })
  if (!isOfWords(block.items)) return null
  const words = parts.flatMap((one) => (typeof one !== 'string' && /\p{L}/u.test(one.text) && isSeen(one) ? one : []))
  const areApart = (places: number[]) => new Set(places.map((place) => Math.round(place / 2))).size > words.length * 0.4
  const isCurve =
    words.length > 4 && areApart(words.map(({ box }) => middleOf(box))) && areApart(words.map(({ box }) => box[0]))
  return isCurve ? { parts, box: boxAround(words.map(({ box }) => box)), area: block.box } : null
}
const textOf = (part: Piece | string) => (typeof part === 'string' ? part : part.text)

/** Words in one line, and nothing that can be pressed. */
const isPhrase = ({ parts, box, isOwn }: Cell<Piece>) =>
  !isOwn &&
  parts.every((part) => typeof part === 'string' || !(controlOf(part) || part.isWrapped || part.box[3] * 1.6 < box[3]))

/** A style may set words of a text elsewhere in it. */
function inOrder<Words extends Piece>(parts: (Words | string)[]): (Words | string)[] {
  const pieces = parts.filter((part): part is Words => typeof part !== 'string')
  if (pieces.length < 2 || pieces.some(({ isWrapped }) => isWrapped)) return parts
  const isNext = (one: Piece, next: Piece) =>
    besideShare(one.box, next.box) > 0.4 ? next.box[0] >= one.box[0] - 1 : next.box[1] >= one.box[1]
  const runs: Words[][] = []
  for (const piece of pieces)
    if (runs.length > 0 && isNext(runs.at(-1)!.at(-1)!, piece)) runs.at(-1)!.push(piece)
    else runs.push([piece])
  // Each column of a newspaper is told in the place of the first one, and two texts can't be read there.
  const isColumn = ([first]: Words[], at: number) =>
    at === 0 || runs[at - 1]!.some(({ box }) => besideShare(box, first!.box) > 0.4 && aboveShare(box, first!.box) > 0.4)
  if (runs.every(isColumn)) return parts
  const lines: Words[][] = []
  for (const piece of pieces.toSorted((one, other) => middleOf(one.box) - middleOf(other.box)))
    if (lines.length > 0 && besideShare(lines.at(-1)![0]!.box, piece.box) > 0.4) lines.at(-1)!.push(piece)
    else lines.push([piece])
  const lying = lines.flatMap((line) => line.toSorted((one, other) => one.box[0] - other.box[0]))
  return lying.flatMap((piece, at) => (at > 0 && !isOneWord(lying[at - 1]!, piece) ? [' ', piece] : [piece]))
}

/** It covers what lies there, such as a menu that is open. */
const isWindow = ({ look }: Block<Piece>) => look.isElsewhere && (look.hasImage || !isClear(look.colour))

function isOutside(box: Box, { box: own, name }: Block<Piece>): boolean {
  if (own[2] < 1 || own[3] < 1 || /^(?:html|body)$/.test(name)) return false
  const far = 4
  return (
    box[0] > endOf(own) + far ||
    endOf(box) < own[0] - far ||
    box[1] > bottomOf(own) + far ||
    bottomOf(box) < own[1] - far
  )
}

/** A heading, and what is drawn around it. */
function withEdges<Words extends Piece>(rows: Row<Words>[], { name, box, look }: Block<Words>): Row<Words>[] {
  const { isAbove, isBelow, isBeside } = look.edges
  const kind = `${name} ${Math.round(box[2])}`
  if (rows.length === 0) {
    const isLine = box[3] <= 4 && box[2] >= 60 && (isAbove || isBelow || !isClear(look.colour))
    return isLine ? [{ ...rowOf<Words>([], box), above: [{ told: '────', kind }] }] : rows
  }
  if (/^h[1-6]$/.test(name) && rows.length === 1 && rows[0]!.cells.length === 1) return [{ ...rows[0]!, mark: '# ' }]
  if (look.isCell || box[2] < 200 || !(isAbove || isBelow) || (isBeside && rows.length < 2)) return rows
  const [first, last] = isBeside ? ['┌───', '└───'] : ['────', '────']
  return rows.map((row, at) => ({
    ...row,
    ...(isAbove && at === 0 && { above: [{ told: first!, kind }, ...(row.above ?? [])] }),
    ...(isBelow && at === rows.length - 1 && { below: [...(row.below ?? []), { told: last!, kind }] }),
  }))
}

/** How far in each of them stands, where that is an outline, and no text in the middle or at the right. */
function depthsOf(boxes: readonly Box[], areShort: boolean): number[] {
  const none = boxes.map(() => 0)
  if (boxes.length < 3 || !areShort) return none
  const ranked = (all: number[]) => all.toSorted((one, other) => one - other)
  const spread = (all: number[]) => ranked(all).at(-1)! - ranked(all)[0]!
  const lefts = boxes.map(([x]) => x)
  const isOutline =
    spread(lefts) >= 12 &&
    spread(lefts) <= 240 &&
    lefts[0]! - ranked(lefts)[0]! < 8 &&
    [boxes.map(([x, , width]) => x + width / 2), boxes.map(endOf)].every((all) => spread(all) > 4)
  if (!isOutline) return none
  const steps: number[] = []
  for (const left of ranked(lefts)) if (steps.length === 0 || left - steps.at(-1)! >= 12) steps.push(left)
  return steps.length > 5 ? none : lefts.map((left) => steps.findLastIndex((step) => left >= step - 1))
}
