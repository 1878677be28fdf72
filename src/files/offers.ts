import { maybeShowSharedBanner159 } from '#chats/shared-chat'
import { readDeviceText } from '#core/device-store'
import { offer, onFirstCall } from '#core/late'
import { whenMainTab } from '#core/main-tab'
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

const { watchVisionQueue } = onFirstCall(() => import('#files/vision-queue'), 'watchVisionQueue')

/** Nothing is loaded for it while nobody waits. */
const visionQueueActive61 = () => (readDeviceText('vexora_vision_queue61') ?? '[]').length > 2

/** Pictures that nobody could look at are shown again, by the tab that does such work. */
function resumeLooking(): void {
  const watch = () => {
    if (!visionQueueActive61()) return
    window.removeEventListener('storage', watch)
    void watchVisionQueue()
  }
  whenMainTab(() => {
    window.addEventListener('storage', watch)
    watch()
  })
}

/** What pictures show, and the questions about them that wait until somebody can look. */
export const vision = {
  ...onFirstCall(() => import('#files/vision'), 'answerWithVision', 'isBudgetShaped65'),
  ...onFirstCall(
    () => import('#files/vision-queue'),
    'enqueueVision61',
    'readVisionQueue61',
    'tickVisionQueue61',
    'visionQueueHasOnlineFail61',
  ),
  visionQueueActive61,
}

const files = {
  maybeShowSharedBanner159,
  fileStore20,
  resumeLooking,
  handleFiles,
  ...onFirstCall(() => import('#files/stored-item'), 'fileToStoredItem'),
  ...onFirstCall(() => import('#files/pdf-out'), 'makePdf'),
  ...onFirstCall(() => import('#files/remade'), 'remakeFile'),
  ...onFirstCall(() => import('#files/device-vision/answer'), 'visionOnDevice'),
  ...vision,
  ...onFirstCall(() => import('#files/zip-edits'), 'applyZipEdits'),
  ...onFirstCall(() => import('#files/asked-file'), 'attachAskedFile52'),
  ...onFirstCall(() => import('#files/references'), 'pruneFileStore76', 'releaseChatFiles76'),
}
type Files = typeof files

declare module '#core/late' {
  interface Offers extends Files {}
}

offer(files)
nowDoes('files')
