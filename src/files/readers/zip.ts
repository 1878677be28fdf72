import { newId } from '#core/ids'
import { papersInArchive } from '#files/archives/documents-inside'
import { extractZipWorkspace, readZip, releaseAttachmentZip20, zipBlobs } from '#files/archives/zip'
import type { Found } from '#files/attachment'
import type { ReadOrder } from '#files/readers/reader'

export async function readArchive({ file, signal, tell, readAny }: ReadOrder): Promise<Found> {
  const unseen: string[] = []
  const papers = readAny ? await papersInArchive(file, readAny, { signal, tell }, unseen) : []
  const { text, manifest, nameOnly, unseenRows } = await readZip(file, papers, { signal, tell })
  if (manifest.length === 0) {
    return { status: 'error', error: 'could not be read as a ZIP (corrupt or unsupported)' }
  }
  signal.throwIfAborted()
  const zipKey = newId('z_', 5)
  zipBlobs.set(zipKey, file)
  await extractZipWorkspace(file, zipKey, { signal })
  if (signal.aborted) {
    releaseAttachmentZip20(zipKey)
    throw signal.reason
  }
  return {
    ...{ zipText: text, zipManifest: manifest, zipKey },
    ...(nameOnly && { readPartial20: true }),
    ...(unseenRows && { unseenRows }),
    ...(unseen.length > 0 && { unseenWords: unseen.join(' ') }),
  }
}
