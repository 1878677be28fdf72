import type { Kind } from '#files/readers/by-kind'
import { textEnding } from '#files/text-endings'

const office = 'application/vnd.openxmlformats-officedocument'
const photo = /\.(?:hei[cf]|avif)$/i
const videoEnding = /\.(?:mp4|m4v|mov|avi|mkv|webm)$/i

interface Row {
  kind: Kind
  ending?: RegExp
  type?: RegExp
  /** Also by these, where a file is added to a message that was sent already. */
  inEdit?: { ending?: RegExp; type?: RegExp }
}

/** The first row that holds. */
const rows: readonly Row[] = [
  { kind: 'image', type: /^image\//i, inEdit: { ending: photo } },
  { kind: 'video', type: /^video\//i, inEdit: { ending: videoEnding } },
  { kind: 'pdf', ending: /\.pdf$/i, type: /^application\/pdf$/i },
  { kind: 'docx', ending: /\.docx$/i, type: new RegExp(`^${office}\\.wordprocessingml\\.document$`, 'i') },
  { kind: 'zip', ending: /\.zip$/i, type: /(?<!g)zip/i },
  { kind: 'archive-unsupported', ending: /\.(?:rar|tar|gz|7z|bz2|xz)$/i },
  {
    kind: 'pptx',
    ending: /\.pptx$/i,
    inEdit: { type: new RegExp(`^${office}\\.presentationml\\.presentation$`, 'i') },
  },
  { kind: 'xlsx', ending: /\.xlsx$/i, inEdit: { type: new RegExp(`^${office}\\.spreadsheetml\\.sheet$`, 'i') } },
  { kind: 'legacy-unsupported', ending: /\.(?:xls|ods|ppt|doc)$/i },
  { kind: 'audio', type: /^audio\//i, inEdit: { ending: /\.(?:mp3|wav|ogg|m4a|aac|flac)$/i } },
  { kind: 'csv', ending: /\.csv$/i, type: /^text\/csv$/i },
]

const mediaTypes: Readonly<Record<string, string>> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  avi: 'video/x-msvideo',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  heif: 'image/heif',
  avif: 'image/avif',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  flac: 'audio/flac',
}

/** The file with the type that its name tells: some browsers know none for "IMG_2231.MOV", as phones write it. */
export function withType(file: File): File {
  const type = file.type || mediaTypes[/[^.]*$/.exec(file.name)![0].toLowerCase()]
  return type && type !== file.type ? new File([file], file.name, { type, lastModified: file.lastModified }) : file
}

function matches(file: File, { ending, type }: { ending?: RegExp; type?: RegExp } = {}): boolean {
  return Boolean(ending?.test(file.name) || type?.test(file.type))
}

/** What a file in the composer is. What no row takes, the reader of texts looks at: its content decides. */
export async function kindOf(file: File): Promise<Kind> {
  if (await isTypeScript(file)) return 'text'
  return rows.find((row) => matches(file, row))?.kind ?? 'text'
}

/** What a file is that comes to a sent message: there its first bytes go before its name. */
export async function attachmentRoute65(file: File, sniffed: string): Promise<Kind> {
  if (sniffed === 'pdf') return 'pdf'
  if (sniffed === 'png' || sniffed === 'jpeg') return 'image'
  if (await isTypeScript(file)) return 'text'
  const row = rows.find((one) => matches(file, one) || matches(file, one.inEdit))
  if (row) return row.kind
  return /^text\//i.test(file.type) || textEnding.test(file.name) ? 'text' : 'unsupported'
}

const signatures: [kind: 'pdf' | 'png' | 'jpeg', bytes: number[]][] = [
  ['pdf', [0x25, 0x50, 0x44, 0x46]],
  ['png', [0x89, 0x50, 0x4e, 0x47]],
  ['jpeg', [0xff, 0xd8, 0xff]],
]

/** Empty for anything else, and for a file that can't be opened. */
export async function sniffFileKind65(file: Blob): Promise<'pdf' | 'png' | 'jpeg' | ''> {
  const start = new Uint8Array(
    await file
      .slice(0, 12)
      .arrayBuffer()
      .catch(() => new ArrayBuffer(0)),
  )
  return signatures.find(([, bytes]) => bytes.every((byte, place) => start[place] === byte))?.[0] ?? ''
}

/** Browsers take TypeScript for a kind of video that has the same ending. */
async function isTypeScript(file: File): Promise<boolean> {
  if (!/\.[mc]?ts$/i.test(file.name)) return false
  const { VX_TEXT_SNIFF_LIMIT20, vxLooksLikeText20 } = await import('#files/read-text')
  return vxLooksLikeText20(await file.slice(0, VX_TEXT_SNIFF_LIMIT20).arrayBuffer())
}

const megabyte = 1024 * 1024

/** How large a file may be, and the limit as the user reads it. */
export function limitFor(file: File, isEdit = false): { bytes: number; label: string; isVideo: boolean } {
  const isVideo = /^video\//i.test(file.type) || (isEdit && videoEnding.test(file.name))
  return isVideo ? { bytes: 100 * megabyte, label: '100MB', isVideo } : { bytes: 25 * megabyte, label: '25MB', isVideo }
}
