import { guard } from '#core/guard'
import { papers, patienceMs, readInside } from '#files/archives/documents-inside'
import { readZip } from '#files/archives/zip'
import { kindOf } from '#files/kinds'
import { readAs } from '#files/readers/read-as'

/** What a document in an archive says, once it is asked for by its name. Null for what can't be read. */
export async function documentInArchive(archive: Blob, path: string): Promise<string | null> {
  const kind = await kindOf(new File([], path))
  if (kind !== 'zip' && !papers.includes(kind)) return null
  const signal = AbortSignal.timeout(patienceMs)
  const read = async (file: File) =>
    // One that was attached can be worked on. This one is only read.
    kind === 'zip' ? readZip(file, [], { signal }) : readAs(kind, { file, name: file.name, signal, tell: () => {} })
  const work = () => readInside(archive, path, read)
  return (await guard('Reading a document of an archive', work, null))?.text || null
}
