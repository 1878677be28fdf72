import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { firstState, state } from '#core/state'
import { MIGRATION_COPY, replaceStored, save, savingHeld, wholeText } from '#core/storage'
import { downloadText } from '#files/downloads'
import { isRecord, recordOf } from '#rules/record'
import { FORMAT_VERSION } from '#rules/records/stored-state-format'
import { safely } from '#rules/text'

/** Hands the user everything that is saved. */
export function exportSettings131(): Promise<boolean> {
  const hand = async () => {
    const text = (await wholeText()) || '{}'
    const { withLists } = await import('#settings/backup/lists')
    const { withProof } = await import('#settings/backup/made-here')
    // What can't be read is handed over to the letter, for whoever may still save it.
    downloadText(savingHeld() ? text : await withProof(await withLists(text)), 'vexora-backup.json')
    return true
  }
  return guard('Exporting the settings', hand, false)
}

type Refused = { ok: false; error: string }
export const unreadable = 'That file can’t be read: it is damaged, or no backup.'

/** Looks at no more than what kind of file it is: the next start reads each field on its own. */
export function validateSettingsImport131(text: string): { ok: true; data: Record<string, unknown> } | Refused {
  let data: unknown
  try {
    data = JSON.parse(text)
  } catch {
    return refuse(unreadable)
  }
  if (!isRecord(data)) return refuse('That file is no backup of Vexora.')
  const { formatVersion: version, chats } = data
  if (typeof version !== 'number') {
    const hasChats = typeof chats === 'object' && chats !== null
    return hasChats ? { ok: true, data } : refuse('That file is no backup of Vexora: there are no chats in it.')
  }
  if (version >= 3 && version <= FORMAT_VERSION) return { ok: true, data }
  return refuse(`That backup was made by another version of Vexora (${version}), which this one can’t read.`)
}

/**
 * Takes the place of all that is saved, from the next load of the page on. What would tell Vexora how to act waits, unless
 * this device has made the file itself, or the user has seen it all.
 */
export async function importSettings131(text: string, isSeen = false): Promise<{ ok: true } | Refused> {
  const file = validateSettingsImport131(text)
  if (!file.ok) return file
  const { data } = file
  // A saved key must not go to an address that a file names.
  if ((data.customEndpoint85 ?? '') !== state.customEndpoint85) data.customKeySaved85 = false
  const { isMadeHere } = await import('#settings/backup/made-here')
  const isOwn = await isMadeHere(text)
  const { settleBackup } = await import('#settings/backup/begins-nothing')
  settleBackup(data, isOwn)
  if (!isOwn) {
    const { asFile, holdBack, joinHeld } = await import('#settings/backup/held-back')
    // What waited in the file comes through the same door as all else, or some of it would be at work unread.
    const waiting = asFile(data.heldBack)
    settleBackup(waiting)
    // Whoever has read what the file knows of them, and says that it is theirs, has made it themselves.
    const isTheirs = isSeen && Object.keys(holdBack({ ...data })).length > 0
    if (isTheirs) {
      data.hasFileOfOthers = false
      asOwnTalks(data.chats)
    }
    const held = joinHeld(holdBack(waiting, firstState()), isSeen ? {} : holdBack(data))
    delete data.heldBack
    if (Object.keys(held).length > 0) data.heldBack = held
  }
  const { lifeLog, reminders, files, madeHere: _, ...whole } = data
  // What is nested too deep can be read and not written. Then nothing of the file may stay, as a reminder that nobody knows of.
  const stored = safely(() => JSON.stringify(whole), '')
  if (!stored) return refuse(unreadable)
  const { takeFiles, takeLists } = await import('#settings/backup/lists')
  const giveBackFiles = await takeFiles(files, data.chats, data.goals104)
  const giveBackLists = takeLists(lifeLog, reminders, {
    isOwn,
    isOfOthers: !isOwn && data.hasFileOfOthers === true,
  })
  if (giveBackLists && (await replaceStored(stored))) return { ok: true }
  giveBackLists?.()
  await giveBackFiles()
  return refuse('There is not enough room for this backup on this device.')
}

/** Who has said that a file is theirs need not read above each chat of it that it may be somebody else's. */
export function asOwnTalks(chats: unknown): void {
  for (const chat of Object.values(recordOf(chats))) delete recordOf(chat).sharedBanner159
}

export function updatesEnabledGet131(): boolean {
  return state.updatesEnabled131 !== false
}

export function updatesEnabledSet131(on: boolean): boolean {
  state.updatesEnabled131 = Boolean(on)
  return save()
}

export function migrationBackupKey131(): string {
  return MIGRATION_COPY
}

/** Puts back what was saved before the last change of the format. The caller loads the page anew. */
export async function restoreMigrationBackup131(): Promise<boolean> {
  const copy = readDeviceText(MIGRATION_COPY)
  return copy !== null && replaceStored(copy)
}

function refuse(error: string): Refused {
  return { ok: false, error }
}
