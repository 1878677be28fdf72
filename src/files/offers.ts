import { maybeShowSharedBanner159 } from '#chats/sharing/shared-chat'
import { offer, onFirstCall } from '#core/late'
import { handleFiles } from '#files/intake'
import { nowDoes } from '#models/abilities'

/** The texts of attached files, under the ids that messages hold. */
interface FileStore {
  get(id: string): Promise<{ text: string } | null>
  /** The text goes with the last who refers to it. */
  releaseRef?(id: string): Promise<number | null>
  addRef?(id: string): Promise<number | null>
  /** A new text begins with one reference. False when it couldn't be stored for good. */
  put?(id: string, record: { text: string; [field: string]: unknown }): Promise<boolean>
  listAll?(): Promise<{ id: string; name: string; size: number; type: string }[]>
  clearAll?(): Promise<boolean>
  /** The file itself, of the kinds that are kept whole. */
  fileOf?(id: string): Promise<Blob | null>
}

export const fileStore20: FileStore = onFirstCall(
  async () => (await import('#files/store')).fileStore20,
  'get',
  'put',
  'addRef',
  'releaseRef',
  'listAll',
  'clearAll',
  'fileOf',
)

const files = {
  maybeShowSharedBanner159,
  fileStore20,
  handleFiles,
  ...onFirstCall(() => import('#files/stored-item'), 'fileToStoredItem'),
  ...onFirstCall(() => import('#files/archives/zip-edits'), 'applyZipEdits'),
  ...onFirstCall(() => import('#files/asked-file'), 'attachAskedFile52'),
  ...onFirstCall(() => import('#files/drop-unused-texts'), 'pruneFileStore76', 'releaseChatFiles76'),
}
type Files = typeof files

declare module '#core/late' {
  interface Offers extends Files {}
}

offer(files)
nowDoes('files')
