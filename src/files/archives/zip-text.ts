import {
  type Archive,
  ArchiveError,
  bytesOfMember,
  type Member,
  openArchive,
  textOfMember,
} from '#files/archives/open-archive'
import { decodeKnownText } from '#files/read-text'
import { csvToTableText65 } from '#files/tables/csv'
import { ZIP_TEXT_EXT } from '#files/text-endings'
import { nameInPrompt, skipWalkPath } from '#rules/safety/paths'
import { messageOf } from '#rules/text'

/** What one member may hold, in bytes by the archive's own list and in characters once it is unpacked. */
export const ZIP_MEMBER_MAX20 = 2_000_000
/** What is kept of one archive altogether, in characters. */
export const ZIP_TOTAL_MAX20 = 20_000_000

/** What can be changed later stays in memory as long as the page lives, so less of it is kept. */
const workspace = { files: 20_000, member: 500_000 }

const shown = { names: 200, reasons: 60 }

export interface ZipRead {
  /** What a model is told of the archive. */
  text: string
  manifest: { name: string; size: number }[]
  /** How many members were read in full, and how many are known by name only. */
  readCount?: number
  nameOnly?: number
  /** Those that somebody may ask about. */
  unread?: string[]
  /** Of its tables, far below all others. */
  unseenRows?: string
}

export interface ZipFiles {
  files: [path: string, text: string][]
  others: string[]
  truncated20: number
  skippedBig20: number
}

type Tell = (stage: string) => void

const blocked = new Set(['node_modules', '.git', 'venv', '__pycache__'])

/** Other people's code, which would push out what the archive is about. */
export function zipPathBlocked20(path: string): boolean {
  return path.split('/').some((step) => blocked.has(step))
}

/** Nothing good comes from a name that leads out of its folder, so what lies under it is neither read nor written. */
function climbsOut(path: string): boolean {
  return /^(?:[\\/]|[a-z]:)/i.test(path) || path.split(/[\\/]/).includes('..')
}

const reasons = {
  dependency: '(bundled dependency folder)',
  climbing: '(its path leads out of the archive)',
  noText: '(not a readable text type)',
  tooBig: '(over 2MB — ask for it by name to read it in full)',
  locked: '(protected with a password)',
  damaged: '(could not be unpacked)',
  total: '(total extracted text limit reached — ask for it by name to read it in full)',
} as const
type Reason = keyof typeof reasons

/** Reads all that an archive says in words, and lists the rest. It never fails: the text then tells what was wrong. */
export async function readZipText(
  file: File,
  tell: Tell = () => {},
  papers: readonly [path: string, text: string][] = [],
): Promise<ZipRead> {
  const title = nameInPrompt(file.name)
  try {
    return describe(title, await openArchive(file), tell, new Map(papers))
  } catch (error) {
    return { text: `[Zip ${title}: ${messageOf(error)}]`, manifest: [] }
  }
}

function describe(title: string, archive: Archive, tell: Tell, papers: ReadonlyMap<string, string>): ZipRead {
  const members = archive.members.filter(({ isFolder }) => !isFolder)
  const unread: { name: string; reason: Reason }[] = []
  const blocks: string[] = []
  const unseenRows: string[] = []
  let total = 0
  for (const [place, member] of members.entries()) {
    tell(`Unzipping ${place + 1} of ${members.length}…`)
    const name = nameInPrompt(member.name)
    const text =
      papers.get(member.name) ??
      unreadable(member) ??
      tableOr(member, read(archive, member, ZIP_TOTAL_MAX20 - total), unseenRows)
    if (typeof text !== 'string') unread.push({ name, reason: text.reason })
    else {
      total += text.length
      blocks.push(`[Project File: ${name}]\n${text}`)
    }
  }

  // Whoever sends a project doesn't expect its pictures to be read.
  const isProject = members.some(({ name }) => codeFile.test(name))
  const missed = isProject ? [] : unread.filter(({ name, reason }) => reason !== 'dependency' && !skipWalkPath(name))
  const of = (reason: Reason) => unread.filter((one) => one.reason === reason).length
  const names = members.slice(0, shown.names).map(({ name, size }) => `${nameInPrompt(name)} (${size} B)`)
  const more = members.length > shown.names ? `, …and ${members.length - shown.names} more` : ''
  const notes = unread.slice(0, shown.reasons).map(({ name, reason }) => `${name} ${reasons[reason]}`)
  const text = [
    `[ZIP ${title}: ${members.length} file(s)]`,
    `Files: ${names.join(', ')}${more}`,
    `[READ STATUS: ${blocks.length} of ${members.length} file(s) read in full; ${unread.length} name-only. If the user asks about a name-only file, do NOT invent its contents — the app can read one named file in full on request.]`,
    unread.length > 0 && `[Name-only files: ${notes.join('; ')}${unread.length > shown.reasons ? '; …' : ''}]`,
    `\n${blocks.join('\n\n')}`,
    of('tooBig') > 0 &&
      `[${of('tooBig')} file(s) over 2MB were listed but not read here — ask for one by name to read it in full]`,
    of('total') > 0 &&
      '[The total extracted text limit was reached — some readable files were left name-only; ask for one by name to read it in full]',
  ]
  return {
    text: text.filter((line) => line !== false).join('\n'),
    manifest: members.map(({ name, size }) => ({ name, size })),
    readCount: blocks.length,
    nameOnly: unread.length,
    unread: missed.map(({ name }) => name),
    ...(unseenRows.length > 0 && { unseenRows: unseenRows.join('; ') }),
  }
}

const codeFile = /\.(?:[cm]?[jt]sx?|s?css|vue|py|php|rb|go|rs|java|kt|swift|cs|c|cpp|h|sh)$/i

/** A table reads as one that was attached by itself, so that its sums can be worked out. */
function tableOr(
  { name }: Member,
  text: string | { reason: Reason },
  unseenRows: string[],
): string | { reason: Reason } {
  if (typeof text !== 'string' || !/\.csv$/i.test(name)) return text
  const table = csvToTableText65({ name: nameInPrompt(name) }, text)
  if (table.unseenRows) unseenRows.push(table.unseenRows)
  return table.text
}

/** What could be read of an archive, by its list alone. Empty for what is none. */
export async function listMembers(file: Blob): Promise<string[]> {
  const found = await openArchive(file).catch(() => null)
  return (found?.members ?? []).flatMap(({ name, isFolder }) =>
    isFolder || climbsOut(name) || zipPathBlocked20(name) || skipWalkPath(name) ? [] : name,
  )
}

/** What keeps a member from being read at all, as far as its entry tells. */
function unreadable({ name, size }: Member): { reason: Reason } | null {
  if (zipPathBlocked20(name)) return { reason: 'dependency' }
  if (climbsOut(name)) return { reason: 'climbing' }
  if (!ZIP_TEXT_EXT.test(name)) return { reason: 'noText' }
  return size > ZIP_MEMBER_MAX20 ? { reason: 'tooBig' } : null
}

function read(archive: Archive, member: Member, room: number = ZIP_MEMBER_MAX20): string | { reason: Reason } {
  // Three bytes may be one character, but no more than that.
  if (member.size > room * 3) return { reason: 'total' }
  try {
    const text = textOfMember(archive, member, ZIP_MEMBER_MAX20, decodeKnownText)
    if (text === null) return { reason: 'tooBig' }
    return text.length > room ? { reason: 'total' } : text
  } catch (error) {
    const problem = error instanceof ArchiveError ? error.problem : 'damaged'
    return { reason: problem === 'too large' ? 'total' : problem === 'locked' ? 'locked' : 'damaged' }
  }
}

/** One member in full, or null when it can't be read. */
export async function readMember(file: Blob, name: string): Promise<string | null> {
  if (!ZIP_TEXT_EXT.test(name) || climbsOut(name)) return null
  try {
    const archive = await openArchive(file)
    const member = archive.members.findLast((one) => one.name === name && !one.isFolder)
    const text = member && member.size <= ZIP_MEMBER_MAX20 && read(archive, member)
    return typeof text === 'string' ? text : null
  } catch {
    return null
  }
}

const largestDocument = 25 * 1024 * 1024

/** A member as it is, or null when it's too large or can't be unpacked. */
export async function unpackMember(file: Blob, name: string): Promise<Uint8Array<ArrayBuffer> | null> {
  if (climbsOut(name)) return null
  try {
    const archive = await openArchive(file)
    const member = archive.members.findLast((one) => one.name === name && !one.isFolder)
    return member ? bytesOfMember(archive, member, largestDocument) : null
  } catch {
    return null
  }
}

/** What of an archive can be changed in the chat. */
export async function readWorkspace(file: Blob): Promise<ZipFiles> {
  const archive = await openArchive(file)
  const found = new Map<string, string>()
  const others: string[] = []
  let [total, truncated20, skippedBig20] = [0, 0, 0]
  for (const member of archive.members) {
    const { name, isFolder } = member
    const hindrance = unreadable(member)?.reason
    if (!isFolder && hindrance === 'noText') others.push(name)
    if (isFolder || skipWalkPath(name) || (hindrance && hindrance !== 'tooBig')) continue
    const text = hindrance
      ? { reason: hindrance }
      : found.size >= workspace.files
        ? null
        : read(archive, member, ZIP_TOTAL_MAX20 - total)
    if (text === null) truncated20 += 1
    else if (typeof text !== 'string') {
      if (text.reason === 'tooBig') skippedBig20 += 1
      if (text.reason === 'total') truncated20 += 1
    } else if (text.length > workspace.member) skippedBig20 += 1
    else {
      found.set(name, text)
      total += text.length
    }
  }
  return { files: [...found], others, truncated20, skippedBig20 }
}
