/** A club in a league table. The difference of its goals is worked out, never read. */
export interface Standing {
  pos: number
  team: string
  p: number
  w: number
  d: number
  l: number
  gf: number
  ga: number
  gd: number
  pts: number
}

/**
 * Rows come only with 'ok'. The other two carry an empty list and a reason, so no caller can take
 * a half-read table for a whole one.
 */
export type Extracted = { rows: Standing[]; status: 'ok' } | { rows: []; status: 'none' | 'incomplete'; reason: string }

type Role = keyof Standing
export type HeaderMap = Partial<Record<Role, number>>

/** In most of the large leagues. */
const clubs = 20
const leastClubs = 8
const mostClubs = 24
const incomplete = (reason: string): Extracted => ({ rows: [], status: 'incomplete', reason })

/** The largest table of a page, when all its sums are right. It goes through the page once, whatever is never closed. */
export function extractEplTableHtml88(html: string): Extracted {
  let best: Standing[] = []
  for (const table of between(html, 'table')) {
    let header: HeaderMap | undefined
    const rows: Standing[] = []
    for (const row of between(table, 'tr')) {
      const cells = cellsOf(row)
      const found = eplHeaderMap88(cells)
      const isHeader = found?.team !== undefined && found.pos !== undefined
      const read = isHeader ? undefined : eplRowFromCells88(cells, header)
      if (isHeader) header = found
      if (read) rows.push(read)
    }
    // Only length decides here, and the first of two equally long tables stays. The checks across
    // rows come once, after the loop, and for the longest table alone.
    if (rows.length > best.length) best = rows
  }
  if (best.length === 0) return { rows: [], status: 'none', reason: 'no standings table found in page HTML' }
  const { ok, reason } = eplValidateRows88(best)
  return ok ? { rows: best, status: 'ok' } : incomplete(reason)
}

/**
 * Yields what lies between an opening tag and the next closing one, with the rest of the opening
 * tag, such as its attributes, still in front. The two patterns pass their place on through
 * lastIndex: a closing tag is sought behind the opening, and the next opening behind that closing.
 */
function* between(html: string, tag: string): Generator<string> {
  const open = new RegExp(`<${tag}(?=[\\s>])`, 'gi')
  const close = new RegExp(`</${tag}\\s{0,9}>`, 'gi')
  for (let start = open.exec(html); start; start = open.exec(html)) {
    close.lastIndex = open.lastIndex
    const end = close.exec(html)
    // With no closing tag behind this opening, there is none behind a later one either. Going on
    // would search the rest of the page again for each opening.
    if (!end) return
    yield html.slice(open.lastIndex, end.index)
    open.lastIndex = close.lastIndex
  }
}

/**
 * The cut leaves the end of the opening tag in front of each cell's text. With "<i" put before it,
 * that is a whole tag again, which eplDecodeCell88 strips. The piece before the first cell is
 * dropped.
 */
function cellsOf(row: string): string[] {
  return row
    .split(/<t[dh](?=[\s>])/i)
    .slice(1)
    .map((cell) => eplDecodeCell88(`<i${cell}`))
}

const signs: readonly [RegExp, string][] = [
  [/&nbsp;/gi, ' '],
  [/&amp;/gi, '&'],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
  [/&quot;/gi, '"'],
  [/&#0?39;|&apos;/gi, "'"],
]

export function eplDecodeCell88(cell: string): string {
  // Tags go first, so an escaped bracket that becomes a real one stays as text. Each tag leaves a
  // space, which keeps the words of two neighbouring elements apart.
  const text = signs.reduce((rest, [sign, plain]) => rest.replace(sign, plain), cell.replace(/<[^<>]*>/g, ' '))
  return text.replace(/\s+/g, ' ').trim()
}

/** The same of a page that came as Markdown. */
export function extractEplTableText88(text: string): Extracted {
  let best: Standing[] = []
  let rows: Standing[] = []
  let header: HeaderMap | undefined
  // Ends the table being gathered. It is checked before it can become the best, so a long table
  // that fails doesn't displace a shorter good one. The header goes too, as it says nothing about
  // the next table.
  const close = () => {
    if (rows.length > best.length && eplValidateRows88(rows).ok) best = rows
    rows = []
    header = undefined
  }
  for (const line of text.split('\n').map((one) => one.trim())) {
    if (!line.startsWith('|')) {
      close()
      continue
    }
    const cells = line
      .slice(1, line.endsWith('|') && line.length > 1 ? -1 : undefined)
      .split('|')
      .map(cleanCell)
    if (cells.every((cell) => /^(?::?-{2,}:?)?$/.test(cell))) continue
    const found = eplHeaderMap88(cells)
    if (found?.team !== undefined) {
      if (rows.length > 0) close()
      header = found
      continue
    }
    const row = eplRowFromCells88(cells, header) ?? eplRowFromCells88(cells)
    // An unreadable line ends a table that has begun, and its header is forgotten with it. Before
    // the first row such a line is passed over and the header stays.
    if (row) rows.push(row)
    else if (rows.length > 0) close()
  }
  close()
  return best.length > 0 ? { rows: best, status: 'ok' } : incomplete('no complete 20-row table in page text')
}

function cleanCell(cell: string): string {
  // Images go before links, since a club's link may hold its badge: "[![logo](a) Ann FC](b)"
  // becomes "[ Ann FC](b)" and then "Ann FC".
  const text = cell.replace(/!\[[^[\]]*\]\([^()]*\)/g, '').replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
  return text.replaceAll('**', '').replace(/\s+/g, ' ').trim()
}

const roles: readonly [Role, ...string[]][] = [
  ['pos', 'pos', 'position', 'rank'],
  ['team', 'team', 'club', 'name'],
  ['p', 'pl', 'played', 'gp', 'games'],
  ['w', 'w', 'won'],
  ['d', 'd', 'draw', 'drawn'],
  ['l', 'l', 'lost'],
  ['gf', 'gf', 'goalsfor', 'for', 'f', 'goals'],
  ['ga', 'ga', 'goalsagainst', 'against', 'a'],
  ['gd', 'gd', 'goaldifference', 'diff'],
  ['pts', 'pts', 'points'],
]

export function eplHeaderMap88(cells: readonly string[]): HeaderMap | undefined {
  const map: HeaderMap = {}
  // A bare P can mean the position or the games played. It counts as played unless another column,
  // such as Pl, has that role; then it is the position, if that is still free.
  let bare: number | undefined
  for (const [at, cell] of cells.entries()) {
    const word = cell.toLowerCase().replace(/[^a-z]/g, '')
    const role = /^(?:#|№|no\.?)$/i.test(cell.trim()) ? 'pos' : roles.find(([, ...words]) => words.includes(word))?.[0]
    if (role) map[role] = at
    else if (word === 'p') bare = at
  }
  if (bare !== undefined) {
    if (map.p === undefined) map.p = bare
    else if (map.pos === undefined) map.pos = bare
  }
  return Object.keys(map).length > 0 || bare !== undefined ? map : undefined
}

function integer(cell = ''): number | undefined {
  const found = /-?\d+/.exec(cell.replace(/[^\d-]/g, ''))
  return found ? Number(found[0]) : undefined
}

/** "12:3" and "12-3" are goals for and against. */
function goals(cell = ''): number[] {
  const pair = /(\d+)\s{0,9}[:-]\s{0,9}(\d+)/.exec(cell)
  // "37:20" gives [37, 20]. "-4" has no digit before its hyphen, so it is one number. A cell
  // without digits gives an empty list, which lets flatMap in byPlace pass over it.
  return pair ? [Number(pair[1]), Number(pair[2])] : [integer(cell) ?? []].flat()
}

export function eplRowFromCells88(cells: readonly string[], header?: HeaderMap): Standing | undefined {
  if (cells.length < 7) return undefined
  const isMapped = header?.team !== undefined && header.pos !== undefined
  const row = isMapped ? byHeader(cells, header) : byPlace(cells)
  return row && row.pos >= 1 && row.pos <= mostClubs && addsUp(row) ? { ...row, gd: row.gf - row.ga } : undefined
}

type Read = Omit<Standing, 'gd'>

const addsUp = ({ p, w, d, l, pts }: Read) => w + d + l === p && pts === 3 * w + d

function byHeader(cells: readonly string[], header: HeaderMap): Read | undefined {
  const cell = (role: Role) => (header[role] === undefined ? undefined : cells[header[role]])
  const [gf, paired] = goals(cell('gf'))
  const ga = paired ?? integer(cell('ga'))
  const [pos, w, d, l, pts] = [cell('pos'), cell('w'), cell('d'), cell('l'), cell('pts')].map(integer)
  const p = integer(cell('p')) ?? (w ?? Number.NaN) + (d ?? 0) + (l ?? 0)
  const row = { pos, team: cell('team')?.trim() ?? '', p, w, d, l, gf, ga, pts }
  return Object.values(row).some((value) => value === undefined) ? undefined : (row as Read)
}

function byPlace(cells: readonly string[]): Read | undefined {
  const first = cells.findIndex((cell) => integer(cell) !== undefined)
  const second = cells.findIndex((cell, at) => at > first && /\p{Script=Latin}/u.test(cell))
  if (first < 0 || second < 0) return undefined
  const numbers = cells.slice(second + 1).flatMap(goals)
  // Seven numbers are P, W, D, L, GF, GA and points; with eight, the goal difference stands before
  // the points. In 3 2 1 0 7 2 5 7 4 the eighth is 7 = 3 × 2 + 1, so it is the points and the 4
  // behind it is ignored.
  const read = (count: 7 | 8): Read | undefined => {
    const [p, w, d, l, gf, ga] = numbers as [number, number, number, number, number, number]
    const row = { pos: integer(cells[first])!, team: cells[second]!, p, w, d, l, gf, ga, pts: numbers[count - 1]! }
    return numbers.length >= count && addsUp(row) ? row : undefined
  }
  // Past eight numbers, the points may also be the seventh with form behind them. With exactly
  // eight, only the last is tried.
  return numbers.length === 7 ? read(7) : (read(8) ?? (numbers.length > 8 ? read(7) : undefined))
}

export function eplValidateRows88(rows: readonly Standing[]): { ok: boolean; reason: string } {
  const failed = (reason: string) => ({ ok: false, reason })
  if (rows.length !== clubs && !isWholeLeague(rows)) return failed(`expected ${clubs} rows, got ${rows.length}`)
  const seen = new Set<string>()
  for (const [at, row] of rows.entries()) {
    const { pos, team, p, w, d, l, gf, ga, pts } = row
    // Positions must run 1, 2, 3 without a gap, so two clubs that share a place make the table
    // fail.
    if (pos !== at + 1) return failed(`position ${at + 1} missing or out of order`)
    if (!team.trim() || seen.has(team)) return failed(`blank or duplicate team at position ${at + 1}`)
    seen.add(team)
    if (![p, w, d, l, gf, ga, pts].every((value) => value >= 0)) return failed(`non-numeric stat for ${team}`)
    if (w + d + l !== p) return failed(`W+D+L≠P for ${team}`)
    if (pts !== 3 * w + d) return failed(`points mismatch for ${team}`)
  }
  return { ok: true, reason: '' }
}

/** Where nobody is missing, all that was won was lost by others, and each goal was let in by somebody. */
function isWholeLeague(rows: readonly Standing[]): boolean {
  const sum = (role: 'w' | 'l' | 'gf' | 'ga') => rows.reduce((total, row) => total + row[role], 0)
  // Before the first match all sums are zero and would agree whichever rows are missing, so some
  // goal must have been scored.
  const isComplete = rows.length >= leastClubs && rows.length <= mostClubs && sum('gf') > 0
  return isComplete && sum('w') === sum('l') && sum('gf') === sum('ga')
}

export function formatEplRows88(rows: readonly Standing[]): string {
  return [`League table (${rows.length} teams):`, ...rows.map(eplRowText88)].join('\n')
}

function eplRowText88({ pos, team, p, w, d, l, gf, ga, gd, pts }: Standing): string {
  return `${pos}. ${team} — P${p} W${w} D${d} L${l} GF${gf} GA${ga} GD${gd >= 0 ? '+' : ''}${gd} Pts${pts}`
}
