/*
 * Writes the saved chats, the memory and some preferences into one JSON file, and merges such a
 * file, or a full backup, into the state. An import is parsed, checked for its shape and confirmed
 * by the user before `take` does the work. There the attachments are restored first, because the
 * merge needs their new ids to rewrite the messages. The result goes into the shared `state` and
 * is then saved; if saving fails, the former values return and the attachments are undone.
 */
import { downloadText129 } from '#chats/sharing/export'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { type State, state } from '#core/state'
import { stored } from '#core/storage'
import { savedChats } from '#core/temporary'
import { allChats } from '#core/whole-chats'
import { confirmDlg132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { settingGroup } from '#kit/setting-rows'
import { isRecord, listOf, recordOf } from '#rules/record'
import { collectFiles, restoreFiles } from '#settings/backup/attached-files'
import { asOwnTalks } from '#settings/backup/file'
import { type Held, holdBack, joinHeld, readHeld } from '#settings/backup/held-back'
import { limits, type Merged, mergeTransfer, newTalks, validChats } from '#settings/backup/merge-chats'
import { isTheirs } from '#settings/backup/whose-words'

/**
 * Written by the export and compared by `readTransfer`. With another value here, files exported
 * earlier would be refused.
 */
const format = 'vexora-device-transfer'

/** Hands the user a file with the chats, the memory and a few preferences. Keys and logins stay on the device. */
export async function exportChats76(): Promise<void> {
  // `writeFile` returns what is to be told instead of telling it, so success and a file that is
  // too large end in the same notice.
  const [type, text] = await guard<Said>('Exporting the chats', writeFile, ['fail', "Couldn't export chats"])
  notify20(type, text)
}

/** In bytes: what stands beside the text of each file. */
const roomForNames = 500_000

/** The other device counts bytes, and a letter may have three. */
const bytesIn = (text: string): number => new Blob([text]).size

type Said = [type: 'done' | 'fail', text: string]

async function writeFile(): Promise<Said> {
  const { longTerm, facts, factMeta72, formerFacts85, pendingFacts87 } = state
  await allChats()
  const { voice76, tone20: tone, translationLanguage76, translationGlossary76 } = state
  // Neither temporary chats nor those marked as deleted are among these.
  const chats = Object.fromEntries(savedChats().map((chat) => [chat.id, chat]))
  const file = {
    format,
    version: 1,
    exportedAt: new Date().toISOString(),
    chats,
    memory: { longTerm, facts, factMeta72, formerFacts85, pendingFacts87 },
    preferences: { voice76, tone, translationLanguage76, translationGlossary76 },
  }
  // What is left for attachments, measured with the indentation the file is written with. If the
  // rest takes 20,000,000 bytes, it is the limit less 20,500,000. It can fall below zero when the
  // chats alone fill the file.
  const room = limits.file - bytesIn(JSON.stringify(file, null, 2)) - roomForNames
  const { records, isWhole } = await collectFiles(Object.values(chats), [], room)
  const attachmentsNote = 'Some attachment text was too large or could not be read for this export.'
  const whole = { ...file, attachments: records, ...(!isWhole && { attachmentsNote }) }
  const text = JSON.stringify(whole, null, 2)
  // Measured again on the finished text, since the room kept for names is an estimate and chats
  // alone may already be too much.
  if (bytesIn(text) > limits.file) {
    return ['fail', 'This transfer is over 50 MB. Remove older chats or attachments, then export again.']
  }
  downloadText129(text, 'vexora-device-transfer.json')
  return [
    'done',
    isWhole ? 'Device transfer file exported' : 'Transfer exported — attachment text could not be included',
  ]
}

export async function importTransferFile(file: File): Promise<void> {
  // Refused before its content is read into memory. The size is in bytes, as the export counts
  // too.
  if (file.size > limits.file) return void notify20('fail', 'That transfer file is over the 50 MB limit.')
  // JSON never yields undefined, so that stands for an unreadable file. A file with just `null`
  // gets past here and is refused by `readTransfer`.
  const data = await file
    .text()
    .then(JSON.parse)
    .catch(() => undefined)
  if (data === undefined) notify20('fail', 'That is not a readable Vexora transfer file.')
  else await importChats76(data)
}

/** Asks, merges and tells how it went. False when it is no file of another device. */
export async function importChats76(data: unknown): Promise<boolean> {
  const chats = readTransfer(data)
  if (typeof chats === 'string') {
    notify20('fail', chats)
    return true
  }
  const count = Object.keys(chats).length
  const question = `Import ${count} chat(s) and merge their memory and voice preferences? Existing chats will be kept. The file contains private conversation data.`
  // The cast holds because `readTransfer` returns chats only for a record. The chats go on as
  // checked there, while memory, preferences and attachments are still as the file has them.
  if (await confirmDlg132('Import chats?', question, 'Import', 'primary'))
    await take(asTransfer(data as Record<string, unknown>), chats, tooLongIn(data))
  return true
}

/** The chats of a file, or why it can't be taken. */
function readTransfer(data: unknown): Record<string, Chat> | string {
  if (!isRecord(data)) return 'That file is not a Vexora transfer file.'
  // Without a `format`, a record of chats is enough, which is how a full backup gets in.
  const isFormer = !data.format && isRecord(data.chats)
  // Version 2, or a file with neither format nor chats, ends here. The next reason is left for a
  // file with the right format and version that lacks chats.
  if (!isFormer && !(data.format === format && data.version === 1)) return 'That file is not a Vexora transfer file.'
  if (!isRecord(data.chats)) return 'That file does not contain chat history.'
  const chats = validChats(data.chats)
  return Object.keys(chats).length > 0 ? chats : 'No valid chats were found in that file.'
}

/**
 * Counts in the file itself, as the checked chats no longer tell what was left out. Exactly the
 * limit is still allowed.
 */
const tooLongIn = (data: unknown): number =>
  Object.values(recordOf(recordOf(data).chats)).filter(
    (chat) => listOf(recordOf(chat).messages).length > limits.messages,
  ).length

/** A backup of everything holds the same, each in its own place. */
function asTransfer(data: Record<string, unknown>): Record<string, unknown> {
  if (data.format || isRecord(data.memory)) return data
  // A backup has memory and preferences side by side at the top, so the same record serves as
  // both. Only the tone and the attachments go by other names there.
  return { memory: data, preferences: { ...data, tone: data.tone20 }, attachments: data.files }
}

/**
 * `holdBack` changes the object it is given, so hand it one made for this, never `state` itself.
 */
const waiting = (next: object): Held => holdBack(next as Record<string, unknown>)

/** What a file would have Vexora remember. */
function memoryIn(data: Record<string, unknown>): Held {
  // A trial merge without chats or files, so that the user can be asked about the words before
  // anything is stored. No chat needs an id here, hence the empty one.
  const { longTerm, facts, preferences } = mergeTransfer(data, {}, state, new Map(), () => '')
  return waiting({ longTerm, facts, ...preferences })
}

/** Worked out first and applied in one step, so that a device without room for it stays as it was. */
async function take(data: Record<string, unknown>, chats: Record<string, Chat>, tooLong: number): Promise<void> {
  const told = memoryIn(data)
  const isSeen = await isTheirs(told)
  await allChats()
  // Compared only after the user's answer, with the chats as they are by then. Those that are here
  // word for word drop out, and so take no references to attachments.
  const fresh = newTalks(chats, state.chats)
  const files = await restoreFiles(Object.values(fresh), data.attachments)
  const merged = mergeTransfer(data, fresh, state, files.ids, () => newId('c_import_', 7))
  const { longTerm, facts, factMeta72, preferences } = merged
  const added = Object.entries(merged.chats).filter(([id]) => !Object.hasOwn(state.chats, id))
  // Only chats that weren't here before count as the user's own, and only if there were words to
  // decide on. Otherwise they stay marked as coming from a file.
  if (isSeen && Object.keys(told).length > 0) asOwnTalks(Object.fromEntries(added))
  const next: Partial<State> = { chats: merged.chats, longTerm, facts, factMeta72, ...preferences }
  if (!isSeen) {
    const held = waiting(next)
    // The terms of a file take the place of those that are here.
    if (held.translationGlossary76) delete next.translationGlossary76
    // Joined with what waits from an earlier import, which would be lost if this simply took its
    // place.
    next.heldBack = joinHeld(readHeld(state.heldBack), held)
    // Nothing has been remembered yet, so the summary must not count it.
    merged.memories = 0
  }
  // Has the same names as `next`, `heldBack` included if it is set, so that putting it back undoes
  // the whole step.
  const before = Object.fromEntries(Object.keys(next).map((name) => [name, state[name as keyof typeof next]]))
  Object.assign(state, next)
  const isSaved = await stored()
  if (!isSaved) {
    Object.assign(state, before)
    repaint()
    await files.undo()
  }
  repaint()
  // With three chats in the file and one of them fresh, two were here already.
  const known = Object.keys(chats).length - Object.keys(fresh).length
  if (!isSaved)
    return void notify20('fail', 'There is not enough room on this device for that import — nothing was changed.')
  notify20(summary(merged, known, tooLong, files.restored, files.lost))
  tellLeft(merged.left)
}

/** Whoever reads which ones are missing can make room for them, or say them anew. */
function tellLeft(facts: readonly string[]): void {
  if (facts.length === 0) return
  const rows = facts.map((fact) => html`<p class="row as-written" dir="auto">${fact}</p>`)
  openSheet132(
    'Not taken over',
    html`<div class="sheet-text">
        <p>Vexora remembers ${limits.facts} facts of 8 to 200 characters, and what it knew before has stayed. Your file still holds these. For more room, forget others under Memory and import it again.</p>
        ${settingGroup('Facts', rows)}
      </div>`,
    true,
  )
}

function summary(
  { added, copies, memories, kept, left, preferences }: Merged,
  known: number,
  tooLong: number,
  restored: number,
  lost: number,
): string {
  // A count of zero or a false condition leaves its part out, and the rest joins into one
  // sentence. Nothing added and one known gives "Imported 0 chat(s), 1 was here already, word for
  // word". The order is therefore part of the wording.
  return [
    `Imported ${added} chat(s)`,
    copies && ` (${copies} added as copies — they were already here)`,
    known && `, ${known} ${known === 1 ? 'was' : 'were'} here already, word for word`,
    tooLong && `, left out ${tooLong} with over 5,000 messages`,
    memories && `, ${memories} memory item(s)`,
    left.length > 0 && `, left out ${left.length} fact(s)`,
    kept && `; ${kept} long-term field(s) kept their existing value`,
    Object.keys(preferences).length > 0 && '; preferences updated',
    restored && `, restored ${restored} attachment record(s)`,
    lost && `; ${lost} attachment(s) could not be restored`,
    '. Saved logins were not imported.',
  ]
    .filter(Boolean)
    .join('')
}
