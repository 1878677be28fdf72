/*
 * Carries files both ways between the user and the page. A chosen file is first parked on the
 * server and then set into the page's file field by its id; a finished download is offered through
 * bw27.file and fetched only when the user takes it. Both ways remember the tab they began with,
 * since another may be on screen after a wait.
 */
import { lvNotePage, lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { lvAct, tabOnScreen, whyOf } from '#browser/live/worker'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { startDownload } from '#files/downloads'
import { chooseFile } from '#kit/choose-file'
import { photoWithoutPlace } from '#photos/without-traces'
import { lvPost5 } from '#relay/live-view'
import { base64Of } from '#rules/media/base64'
import { type FileParked, largestParked } from '#rules/wire/live-view-routes'

const uploadMs = 60_000

/** The user gives a file to the file field that was clicked in the page. */
export async function giveFile(): Promise<void> {
  // Taken before the file chooser opens, so that the file goes to the page that asked for it.
  const tab = tabOnScreen()
  const file = await chooseFile(lv102.wantsFile?.accept ?? '')
  if (!file) return
  // Checked before the file is read and encoded, which would be wasted work for one that can't be
  // sent.
  if (file.size > largestParked) return lvSetStatus102('This file is too large: up to 25 MB can be sent.')
  lvSetStatus102(`Giving ${file.name} to the page…`)
  try {
    const parked = await lvUpload102(file.name, file.type, base64Of(await photoWithoutPlace(file)))
    const answer = await lvAct({ ...tab, action: 'setfile', uploadId: parked.id, name: file.name })
    lvNotePage(answer.state, tab.sessionId)
    lvSetStatus102(answer.set ? `The page has ${file.name} now.` : `The page did not take the file (${answer.reason}).`)
  } catch (error) {
    lvSetStatus102(`The page did not take the file (${whyOf(error)}).`)
  }
}

/** The files that the user has heard of. */
const told = new Set<string>()

/** Some page has sent a file: it lies on the server until the user takes it. */
export async function noticeDownload(): Promise<void> {
  const tab = tabOnScreen()
  const { downloads } = await lvAct({ ...tab, action: 'downloads' })
  const last = downloads.findLast(({ state }) => state === 'done')
  // Session and time together tell downloads apart, so the same one is offered once however often
  // this runs. With no finished download the key is meaningless, and the next line returns.
  const key = `${tab.sessionId} ${last?.at}`
  if (!last || told.has(key)) return
  told.add(key)
  bw27.file = { url: last.url, name: last.name, from: tab }
  bwPublish27()
}

export async function saveDownload(): Promise<void> {
  const { file } = bw27
  // The offer disappears at once, before the slow fetch. The file must be read above, because this
  // call sets bw27.file to null.
  dropDownload()
  if (!file) return
  try {
    // Another page may be on screen by now.
    const { from, url, name } = file
    const fetched = await lvAct({ ...from, action: 'fetch-download', url, name })
    startDownload(fetched.url, fetched.name)
  } catch (error) {
    lvSetStatus102(`The file could not be saved (${whyOf(error)}).`)
  }
}

export function dropDownload(): void {
  bw27.file = null
  bwPublish27()
}

export function lvUpload102(name = 'file', type = 'application/octet-stream', data = ''): Promise<FileParked> {
  return lvPost5('/upload', { name, type, data }, uploadMs)
}
