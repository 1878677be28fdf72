import { VexoraLogs129 } from '#core/console-log'
import { late, onFirstCall } from '#core/late'
import { untilUserPauses } from '#core/looked-at'
import { nextQuietTurn } from '#core/next-turn'
import { fileStore20 } from '#files/offers'
import { MAX_FILES, receiveShared } from '#files/shared-by-other-apps'
import { closeModal177, currentModal177, isModalOpen177, openModal177 } from '#kit/modals'
import { circuit85 } from '#models/failures'
import { internalModelCapabilities164 } from '#models/model-facts'
import { vision } from '#photos/offers'
import { VexoraAndroidNetwork20 } from '#relay/connection'
import { VexoraAuth } from '#relay/sign-in'
import { setLayout76, setVexoraDesktopViewport } from '#settings/appearance'
import { __vexoraHandleBack } from '#shell/back'
import { showDownloaded } from '#shell/download-bar'
import { openVexoraBrowser } from '#shell/links'
import { pasteImage } from '#shell/pasted-image'
import { handleDance76 } from '#turn/dance'

const { retrieveFilePassages20 } = onFirstCall(() => import('#files/passages'), 'retrieveFilePassages20')

/** What code outside the page calls by name: the Android app and the browser extension. */
const outside = {
  /** A picture from words: its address, or null. */
  generateImage: (prompt: string) => late.generateImage(prompt),
  /** The texts of attached files, and what of them answers a question. */
  __fileStore20: fileStore20,
  __retrieveFilePassages20: retrieveFilePassages20,
  __answerWithVision20: vision.answerWithVision,
  __isBudgetShaped65: vision.isBudgetShaped65,
  __enqueueVision61: vision.enqueueVision61,
  __readVisionQueue61: vision.readVisionQueue61,
  __tickVisionQueue61: vision.tickVisionQueue61,
  __visionQueueActive61: vision.visionQueueActive61,
  __visionQueueHasOnlineFail61: vision.visionQueueHasOnlineFail61,
  /** A download has been saved. */
  __vexoraDlDone: showDownloaded,
  /** The app watches the clipboard itself, since its web view gives the page no pasted images. */
  __vexoraPasteImage: pasteImage,
  /** Another app has shared something with this one. */
  VexoraShare101: { receiveShared, MAX_FILES },
  /** The device's Back button. */
  __vexoraHandleBack,
  /** The app's network has changed. */
  VexoraAndroidNetwork20,
  /** A sign-in in the device's browser has led back to the app. */
  VexoraAuth,
  /** The app has a switch for the desktop layout, and calls this after each load of the page. */
  setVexoraDesktopViewport,
  /** "auto", "desktop" or "mobile", for good. */
  setLayout76,
  /** Dialogs of code around the page lie above everything else, and it learns whether one of the app's own is open. */
  openModal177,
  closeModal177,
  isModalOpen177,
  currentModal177,
  /** Opens a page in the app's reader. */
  openVexoraBrowser,
  /** Where the doll has gone. */
  __dance76: handleDance76,
  /** For checks of what models can do. */
  internalModelCapabilities164,
  /** Which model services rest, and until when. */
  __circuit85: circuit85,
  /** What the page has said in its console. */
  VexoraLogs129,
}

export function publish(): void {
  Object.assign(window, outside)
}

type Lists = readonly (() => Promise<object>)[]

/** The side panel of the browser extension may be opened at any moment. */
const forPanel: Lists = [() => import('#browser/extension-panel'), () => import('#browser/published')]

/** For programs around the page and for checks. They take the processor as long as all that an answer needs. */
const forPrograms: Lists = [
  () => import('#turn/published'),
  () => import('#agents/runtime/published'),
  () => import('#agents/published'),
  () => import('#browser/hosted-engines'),
  () => import('#connectors/published'),
  () => import('#studio/published'),
  () => import('#voice/published'),
]

/** These look for it under `Vexora.Modules`. */
const modules: Lists = [
  () => import('#connectors/published-modules'),
  () => import('#documents/published'),
  () => import('#voice/published-modules'),
]

/**
 * What nobody asks for while the page is coming up. One after another, while the user does nothing with the page: each
 * stops it for a moment.
 */
async function loadInPauses<Loaded>(lists: readonly (() => Promise<Loaded>)[]): Promise<Loaded[]> {
  const loaded: Loaded[] = []
  for (const load of lists) {
    await untilUserPauses()
    await nextQuietTurn()
    loaded.push(await load())
  }
  return loaded
}

export async function publishForPanel(): Promise<void> {
  Object.assign(window, ...(await loadInPauses(forPanel)))
  const { publishMyChrome } = await import('#browser/chrome/my-chrome')
  publishMyChrome()
}

export async function publishForPrograms(): Promise<void> {
  Object.assign(window, ...(await loadInPauses(forPrograms)))
  const { libraries, ...operations } = await import('#operations/published')
  // Others add theirs while it loads.
  const page = window as { Vexora?: object }
  const root = Object.assign(page.Vexora ?? {}, operations)
  page.Vexora = root
  Object.assign(root.Modules, ...(await loadInPauses(modules)))
  // Each is also found by its own name, by callers that can't wait for `Dispatch168` to load it.
  for (const library of await loadInPauses(libraries)) {
    Object.assign(root, library)
    Object.assign(root.Modules, library)
  }
}
