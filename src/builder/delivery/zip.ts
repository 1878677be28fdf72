import { isUsedAsPage } from '#builder/check/programs'
import { boundAsOnline } from '#builder/delivery/page-reach'
import { chatsWith } from '#builder/finished/same-app'
import { scopeGate98 } from '#builder/finished/which-files'
import type { BuildJob, ByPath, ZipBase } from '#builder/job/job-record'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { parseZipName, sanitizeZipName, zipNameFor76 } from '#files/archives/archive-name'
import { zipMemberName76 } from '#files/archives/member-name'
import { type Downloaded, downloadBlob, startDownload } from '#files/downloads'
import { fileStore20 } from '#files/store'
import { canonicalPath, isSafePath } from '#rules/builds/project-paths'
import { bytesOf as fromBase64 } from '#rules/media/base64'
import { collisionName } from '#rules/safety/paths'
import { cut, messageOf, textOf } from '#rules/text'

export type PackFailure = 'packer-missing' | 'no-files' | 'pack-failed'

/** The files that a message has handed over: later builds of its chat don't change them. */
export interface DeliveredFiles {
  files: ByPath<string>
  /** Those whose text is Base64. */
  binary?: ByPath<true>
  /** The time that all of them have in the archive. */
  at: number
  /** They came in an archive, and go out in it again. */
  base?: ZipBase
}

declare module '#core/records' {
  interface Message {
    delivered?: DeliveredFiles
  }
  interface Chat {
    /** What the user wants the archive of the chat's build to be called. */
    buildZipName?: string
  }
}

/** An archive is never kept: it is packed of the job's files whenever somebody wants it. Why it failed stands in the job. */
export async function buildZipBlob(job: BuildJob | null | undefined): Promise<Blob | null> {
  if (!job) return null
  scopeGate98(job)
  const { files = {}, binaryFiles116: binary = {}, finishedAt, zipBase: base } = job
  const { blob, reason } = await pack(
    { files, binary, at: finishedAt || Date.now(), base },
    chatsWith(job.jobId20 ?? null)[0],
    job,
  )
  job.zipResult20 = { ok: blob !== null, reason }
  return blob
}

interface Packed {
  blob: Blob | null
  reason: PackFailure | ''
}

/** The archive that a project came in, with what has changed in it. Null when it is gone. */
async function packInto({ id, without }: ZipBase, files: ByPath<string>): Promise<Blob | null> {
  const archive = await fileStore20.fileOf(id)
  if (!archive) return null
  const gone = without.filter((path) => !Object.hasOwn(files, path)).map((path) => [path, null] as const)
  const { atDesk } = await import('#files/desk/call')
  return atDesk('rezip', [archive, [...gone, ...Object.entries(files)]])
}

export async function withPagesBound(
  files: ByPath<string>,
  chat?: Chat,
  job?: BuildJob | null,
): Promise<ByPath<string>> {
  if (!isUsedAsPage({ ...job, files })) return files
  const bound = await boundAsOnline(chat, job)
  return Object.fromEntries(Object.entries(files).map(([path, text]) => [path, bound(text, path)]))
}

async function pack(
  { files: made, binary = {}, at, base }: DeliveredFiles,
  chat?: Chat,
  job: BuildJob | null | undefined = chat?.buildJob,
): Promise<Packed> {
  // What came as an archive is the user's own project, and goes back into it as it is.
  const files = base ? made : await withPagesBound(made, chat, job)
  const changed = base && (await guard('Packing a project into its archive', () => packInto(base, files), null))
  if (changed) return { blob: changed, reason: '' }
  const members = new Map<string, Blob>()
  for (const [path, body] of Object.entries(files)) {
    if (!isSafePath(path)) continue
    members.set(collisionName(zipMemberName76(path), members.keys()), new Blob([bytesOf(body, binary[path])]))
  }
  if (members.size === 0) return { blob: null, reason: 'no-files' }
  const desk = await import('#files/desk/call').catch(() => null)
  if (!desk) return { blob: null, reason: 'packer-missing' }
  const packing = { stored: true, at } as const
  const blob = await desk.atDesk('packFiles', [[...members], packing]).catch((error) => {
    console.error('An archive could not be packed.', error)
    return null
  })
  return { blob, reason: blob ? '' : 'pack-failed' }
}

/** A file as it is handed over. */
export function bytesOf(body: string, isBinary: true | undefined): string | Uint8Array<ArrayBuffer> {
  return isBinary ? fromBase64(body) : body
}

const failLines: Readonly<Record<PackFailure, string>> = {
  'no-files': 'There are no files to put in the ZIP — nothing was written. Ask me to build the project again.',
  'pack-failed':
    'The ZIP could not be put together just now — the packer failed. Ask me to make the ZIP again and I will retry.',
  'packer-missing':
    'The ZIP could not be prepared just now — the file packer did not load. Ask me to make the ZIP again and I will retry.',
}

export function zipFailLine75({ zipResult20 }: Pick<BuildJob, 'zipResult20'>): string {
  const reason = zipResult20?.reason ?? ''
  return Object.hasOwn(failLines, reason) ? failLines[reason as PackFailure] : failLines['packer-missing']
}

/** What a message has handed over; for older messages what the chat's build is now, or was when it was put on the shelf. */
function filesBehind(chatId: string, message?: Message): DeliveredFiles | null {
  if (message?.delivered) return message.delivered
  const job = state.chats[chatId]?.buildJob
  if (job?.files && Object.keys(job.files).length > 0) {
    scopeGate98(job)
    return {
      files: job.files,
      binary: job.binaryFiles116 ?? {},
      at: job.finishedAt || Date.now(),
      base: job.zipBase,
    }
  }
  const shelf = state.jobShelf20
  const record =
    (job?.jobId20 && shelf.find(({ id }) => id === job.jobId20)) || shelf.find((one) => one.chatId === chatId)
  if (!record?.fileBodies) return null
  return { files: record.fileBodies, binary: (record.binaryFiles116 ?? {}) as ByPath<true>, at: record.at }
}

/** The archive behind the card of a finished build, also long after the build. Never fails: it says why there is none. */
export async function buildZipBlobDurable20(chatId: string, message?: Message): Promise<Packed> {
  const files = filesBehind(chatId, message)
  return files ? pack(files, state.chats[chatId]) : { blob: null, reason: 'no-files' }
}

/** One name for one archive, wherever it stands. */
export function buildZipName(chat: Chat, job: BuildJob): string {
  const { projectName = '', specText20: specText = '' } = job
  const userName = sanitizeZipName(chat.buildZipName) || parseZipName(specText)
  return zipNameFor76({ userName, projectName, specText, job })
}

export async function buildDownloadZip(chatId: string): Promise<Downloaded> {
  const chat = state.chats[chatId]
  const blob = await buildZipBlob(chat?.buildJob)
  return chat?.buildJob && blob ? downloadBlob(blob, buildZipName(chat, chat.buildJob)) : { ok: false }
}

export type ArtifactSaved = { ok: true; path: string } | { ok: false; error: string }

/** Gives the user one file of a finished build. */
export function downloadBuildArtifact164(job: BuildJob | null | undefined, requestedPath: string): ArtifactSaved {
  if (job?.status !== 'done' || !job.files) return { ok: false, error: 'not-finished' }
  const path = canonicalPath(textOf(requestedPath))
  if (!isSafePath(path)) return { ok: false, error: 'invalid-path' }
  if (!Object.hasOwn(job.files, path)) return { ok: false, error: 'not-found' }
  const body: unknown = job.files[path]
  if (typeof body !== 'string') return { ok: false, error: 'unsupported-content' }
  try {
    const isBinary = job.binaryFiles116?.[path]
    const type = isBinary ? 'application/octet-stream' : 'text/plain;charset=utf-8'
    const url = URL.createObjectURL(new Blob([bytesOf(body, isBinary)], { type }))
    startDownload(url, path.split('/').at(-1)!)
    setTimeout(() => URL.revokeObjectURL(url), 5000)
    return { ok: true, path }
  } catch (error) {
    return { ok: false, error: cut(messageOf(error), 200) || 'download-failed' }
  }
}
