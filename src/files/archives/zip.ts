import { guard } from '#core/guard'
import type { ZipRead } from '#files/archives/zip-text'
import { atDesk, type Following } from '#files/desk/call'
import { inLine, type Line } from '#rules/in-line'

/** The texts of an archive that can be changed in the chat. */
export interface ZipWorkspace {
  name: string
  /** The archive that the next change starts from. */
  blob: Blob
  /** In the order of the archive; new files come last. */
  files: Map<string, string>
  /** Pictures and whatever else is no text, by their paths. */
  others: string[]
  edited: Set<string>
  /** Texts left out because there were too many, and because they were too long. */
  truncated20: number
  skippedBig20: number
}

/** Both live as long as the page, under the key that the attached file and its message hold. */
export const zipBlobs: Map<string, Blob> = new Map()
export const zipWorkspaces: Map<string, ZipWorkspace> = new Map()

/** What a model reads of an archive, with the list of all that is in it, and with its papers, which were read before. */
export function readZip(
  file: File,
  papers: readonly [path: string, text: string][] = [],
  following: Following = {},
): Promise<ZipRead> {
  return atDesk('readZip', [file, papers], following)
}

/** The whole text of one member, or null. */
export function readZipEntry(archive: Blob, name: string): Promise<string | null> {
  return guard('Reading one file of an archive', () => atDesk('readZipEntry', [archive, name]), null)
}

/** Makes the texts of an archive ready to be changed. One without any has no workspace. */
export async function extractZipWorkspace(file: File, key: string, following: Following = {}): Promise<void> {
  if (!file || !key) return
  const found = await guard(
    'Unpacking an archive to work on it',
    () => atDesk('readWorkspace', [file], following),
    null,
  )
  if (!found || found.files.length === 0 || following.signal?.aborted) return
  const { files, ...counts } = found
  zipWorkspaces.set(key, { name: file.name, blob: file, files: new Map(files), edited: new Set(), ...counts })
}

export function releaseAttachmentZip20(key: string): void {
  zipBlobs.delete(key)
  zipWorkspaces.delete(key)
}

const lines = new WeakMap<ZipWorkspace, Line>()

/** Changes of one archive run one after another, so that none is lost. True once it was written. */
export async function mutateZipFile60(
  workspace: ZipWorkspace,
  path: string,
  write: (files: Map<string, string>, path: string) => void | Promise<void>,
): Promise<boolean> {
  const line = lines.get(workspace) ?? inLine()
  lines.set(workspace, line)
  await line(() => write(workspace.files, path))
  return true
}
