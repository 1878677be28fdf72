import { guard } from '#core/guard'
import { atDesk } from '#files/desk/call'
import { kindOf } from '#files/kinds'
import { readAs } from '#files/readers/read-as'
import type { Kind } from '#files/readers/table'
import { readZip } from '#files/zip'

const documents: readonly Kind[] = ['pdf', 'docx', 'pptx', 'xlsx', 'zip']
const patienceMs = 60_000

/** What a document in an archive says, once it is asked for by its name. Null for what can't be read. */
export async function documentInArchive(archive: Blob, path: string): Promise<string | null> {
  const name = path.slice(path.lastIndexOf('/') + 1)
  const kind = await kindOf(new File([], name))
  if (!documents.includes(kind)) return null
  return guard('Reading a document of an archive', () => read(archive, path, name, kind), null)
}

async function read(archive: Blob, path: string, name: string, kind: Kind): Promise<string | null> {
  const signal = AbortSignal.timeout(patienceMs)
  const bytes = await atDesk('unpackMember', [archive, path], { signal })
  if (!bytes) return null
  const file = new File([bytes], name)
  // One that was attached can be worked on. This one is only read.
  if (kind === 'zip') return (await readZip(file, { signal })).text
  return (await readAs(kind, { file, name, signal, tell: () => {} })).text || null
}
