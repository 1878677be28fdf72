/*
 * Puts the browser's functions into two objects that other code can call without importing each
 * module. What is loaded late goes through onFirstCall(), which is given an import and the names
 * to take from it; the live record and the history rules are imported at once. The history object
 * accepts values of unknown shape and passes them through readVisits() before merging, exporting
 * or searching.
 */
import {
  exportFileName107,
  exportJson107,
  historySearch107,
  lvHistoryLoad13,
  mergeHistory107,
  most,
  readVisits,
} from '#browser/history'
import { lv102 } from '#browser/live/record'
import { lvIsDriving13 } from '#browser/task/runs'
import { bwPublish27 } from '#browser/workspace/publish'
import { onFirstCall } from '#core/late'
import { findId } from '#kit/page'
import { textOf } from '#rules/text'

/**
 * Filled by the first import of the pictures module, so that frameDataUrl39 can look there without
 * waiting.
 */
let frames: typeof import('#browser/run/kept-pictures') | undefined
const pictures = async () => {
  frames ??= await import('#browser/run/kept-pictures')
  return frames
}
const { lvScreenshotTool39, lvAskAboutFrame39 } = onFirstCall(pictures, 'lvScreenshotTool39', 'lvAskAboutFrame39')
/**
 * The as const keeps the names as literal types through the spread; a plain array would widen them
 * to string.
 */
const { lvClickTool40, lvTypeTool40, lvScrollTool40 } = onFirstCall(
  () => import('#browser/run/input'),
  ...(['lvClickTool40', 'lvTypeTool40', 'lvScrollTool40'] as const),
)
const { lvShow102, lvPaint102 } = onFirstCall(() => import('#browser/live/panel'), 'lvShow102', 'lvPaint102')
const { lvClose102, lvStopTask13, lvGo102 } = onFirstCall(
  () => import('#browser/live/open-page'),
  ...(['lvClose102', 'lvStopTask13', 'lvGo102'] as const),
)
const { lvToggleDrive5 } = onFirstCall(() => import('#browser/run/take-over'), 'lvToggleDrive5')
const { ensureWorkspace } = onFirstCall(() => import('#browser/workspace/view'), 'ensureWorkspace')

const { startLongJob45, scheduleJobMessage, resumeLongJobs45 } = onFirstCall(
  () => import('#browser/run/long-jobs'),
  ...(['startLongJob45', 'scheduleJobMessage', 'resumeLongJobs45'] as const),
)

/** The browser beside the chat, for code outside the page that drives it. */
export const __lvMirror13 = {
  ensure: ensureWorkspace,
  show: lvShow102,
  paint: lvPaint102,
  drive: bwPublish27,
  toggle: lvToggleDrive5,
  closeView: lvClose102,
  stop: lvStopTask13,
  go: lvGo102,
  /** A field takes the keys, and a phone shows its keyboard. */
  keyboard(field: HTMLElement): void {
    field.focus({ preventScroll: true })
    // Does nothing where the host object or its method is missing.
    window.VexoraAndroid?.showKeyboard?.()
  },
  // Acts as if something was typed in the address field. The event does not bubble, so a listener
  // has to sit on the field itself or capture on the way down.
  suggest: () => void findId('bwAddress')?.dispatchEvent(new Event('input')),
  state: lv102,
  isDriving: lvIsDriving13,
  history: lvHistoryLoad13,
  screenshotTool39: lvScreenshotTool39,
  /** Answers at once: before the file is there, no picture has been kept. */
  frameDataUrl39: (key: unknown): string | null => frames?.lvFrameDataUrl39(key) ?? null,
  askAboutFrame39: lvAskAboutFrame39,
  clickTool40: lvClickTool40,
  typeTool40: lvTypeTool40,
  scrollTool40: lvScrollTool40,
  longJob45: { start: startLongJob45, message: scheduleJobMessage, resume: resumeLongJobs45 },
}

/** The rules of the pages that were visited, for lists that others keep: what names no page is left out. */
export const VexoraHistory107 = {
  historyCap107: () => most.kept,
  exportCap107: () => most.handedOut,
  // Keeps the first entries of the list, unchecked, and gives an empty list for anything that
  // isn't an array.
  capHistory107: (list: unknown) => (Array.isArray(list) ? list.slice(0, most.kept) : []),
  mergeHistory107: (local: unknown, synced: unknown) => mergeHistory107(readVisits(local), readVisits(synced)),
  // A time of 0 counts as not given.
  exportJson107: (local: unknown, synced: unknown, now?: number) =>
    exportJson107(readVisits(local), readVisits(synced), now || Date.now()),
  exportFileName107: () => exportFileName107,
  historySearch107: (list: unknown, words: unknown) => historySearch107(readVisits(list), textOf(words)),
}
