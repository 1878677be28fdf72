/*
 * Reads the documents inside an archive first, if `readAny` is there, and hands them to `readZip`,
 * which gives the text and the manifest. Only an archive with entries is then put into `zipBlobs`
 * under a new key and extracted. What the inner files report gathers in `unseen` and `sought` and
 * joins the result at the end.
 */
import { newId } from '#core/ids'
import { papersInArchive, type Unseen } from '#files/archives/documents-inside'
import { extractZipWorkspace, readZip, releaseAttachmentZip20, zipBlobs } from '#files/archives/zip'
import type { Found } from '#files/attachment'
import type { ReadOrder } from '#files/readers/reader'

export async function readArchive({ file, signal, tell, readAny, seek }: ReadOrder): Promise<Found> {
  const unseen: Unseen = { words: [], rows: [], unread: [] }
  const sought: Promise<string>[] = []
  // Late words of inner files are collected, so that the outer `seek` is called once at most.
  const following = { signal, tell, seek: (words: Promise<string>) => void sought.push(words) }
  const papers = readAny ? await papersInArchive(file, readAny, following, unseen) : []
  const { text, manifest, nameOnly, unread = [], unseenRows } = await readZip(file, papers, { signal, tell })
  if (manifest.length === 0) {
    return { status: 'error', error: 'could not be read as a ZIP (corrupt or unsupported)' }
  }
  signal.throwIfAborted()
  const zipKey = newId('z_', 5)
  zipBlobs.set(zipKey, file)
  await extractZipWorkspace(file, zipKey, { signal })
  // The key is already in use here, so it is released before the abort is thrown.
  if (signal.aborted) {
    releaseAttachmentZip20(zipKey)
    throw signal.reason
  }
  const rows = [unseenRows, ...unseen.rows].filter(Boolean).join('; ')
  const missed = [...unread, ...unseen.unread]
  // Late words take the known ones along in one promise; `unseenWords` then stays out, or they
  // would be reported twice.
  const isLater = seek !== undefined && sought.length > 0
  if (isLater) seek(Promise.all([...unseen.words, ...sought]).then((words) => words.filter(Boolean).join(' ')))
  return {
    ...{ zipText: text, zipManifest: manifest, zipKey },
    ...(nameOnly && { readPartial20: true }),
    ...(missed.length > 0 && { unreadParts: shownNames(missed) }),
    ...(rows && { unseenRows: rows }),
    ...(!isLater && unseen.words.length > 0 && { unseenWords: unseen.words.join(' ') }),
  }
}

const mostNames = 8

/**
 * Ten names give the first eight and "+ 2".
 */
const shownNames = (names: readonly string[]) =>
  [...names.slice(0, mostNames), ...(names.length > mostNames ? [`+ ${names.length - mostNames}`] : [])].join(', ')
