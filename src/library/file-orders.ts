import type { Named } from '#builder/plan/apps-named'
import { askOnce74 } from '#chats/ask-once'
import { holdsOthersWords, isSentence, noteNames } from '#chats/others-words'
import { changesSays } from '#connectors/changes/says'
import { isUsable } from '#connectors/records'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { type Named as Called, filesNamed } from '#files/files-named'
import { filesSays } from '#files/says'
import { fileStore20 } from '#files/store'
import { offerUndo } from '#kit/undo'
import { files, known } from '#library/files'
import { mostOffered, soughtIn, wordsSought } from '#library/names'
import type { LibrarySays } from '#library/says'
import { thoseMeant } from '#memory/ask-which-is-meant'
import { findNear, isPlainlyMeant } from '#memory/find-record'
import { memorySays } from '#memory/says'
import { thoseToldApart } from '#memory/told-apart'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { servicesWith } from '#rules/services'
import { cut } from '#rules/text'
import { folded } from '#wishes/said'
import { namesOutside } from '#wishes/services'

/** A file that was sent or made here, by its name. Undefined where none of them is named alone, and true where the user has gone on. */
export async function deleteFile(what: string, chat: Chat, words: LibrarySays): Promise<string | true | undefined> {
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  if (namesOutside(order) || inDrive.test(order)) return leaveToDrive(order, chat)
  const chosen = await filesToDelete(what, chat, words)
  if (!chosen) return undefined
  if (chosen.length === 0) return true
  const goBack: (() => unknown)[] = []
  for (const one of chosen) {
    known.set(one.id, one)
    goBack.push((await files.remove!(one.id)) ?? (() => {}))
  }
  const names = new Intl.ListFormat(words.tongue).format(chosen.map(({ name }) => name))
  noteNames(chat, ...chosen.map(({ name }) => name))
  const name = literal(names)
  const said = tellingOf('', chat.messages)
  const comeBack = () => Promise.all(goBack.map((back) => back()))
  offerUndo(words('isDeleted', { name: names }), comeBack, { back: words('isBack', { name }), said })
  return words('deleted', { name, wasOnline: false })
}

/** What lies in a drive can't be deleted from here. */
function leaveToDrive(order: string, chat: Chat): string | undefined {
  const drives = servicesWith(({ isMy }) => isMy?.includes('drive')).filter(({ id }) => isUsable(id))
  const drive = drives.find(({ name }) => folded(order).includes(folded(name))) ?? drives[0]
  return drive && changesSays(chat)('write.unknown', { service: drive.name })
}

/** Undefined where no file is called so, or several are called the same. None where the user, who was asked, has gone on or said no. */
async function filesToDelete(what: string, chat: Chat, words: LibrarySays) {
  const kept = await fileStore20.listAll()
  const { files: found, unclear = [] } = calledIn(kept, what)
  const called = thoseToldApart(
    [...found, ...unclear],
    ({ name }) => name,
    what,
    chat,
    ({ ts }) => ts,
  )
  const isBoth = called.length === 2 && both.test(folded(what))
  const isPlain = isBoth || isPlainlyMeant(called.map(titled), kept.map(titled), what)
  const picked = isPlain ? null : await thoseMeant(chat, what, latestOf(kept), ({ name }) => name, true)
  const told = picked ? [...picked.meant, ...picked.several] : []
  const like = [told, called].find(({ length }) => length > 0) ?? findNear(kept.map(titled), what)
  const named = like.map(titled)
  const isToldApart = new Set(named.map(({ name }) => name)).size === named.length
  // Of each change of a file there is a copy.
  if (named.length === 0 || !isToldApart) return undefined
  const isSure = isBoth || (picked && told.length > 0 ? picked.several.length === 0 : called.length === 1)
  const chosen = isSure ? named : await filesToGo(named, found.length > 1, chat, words)
  // Whoever has sent a file has named it, and may have written there which one is always meant.
  const isCalledOtherwise = told.length > 0 && chosen.some((one) => findNear([one], what).length === 0)
  const isSteered = holdsOthersWords(chat) || kept.some(({ name }) => isSentence(name.replace(/\.\w+$/, ''), chat))
  return isCalledOtherwise && isSteered && !(await mayGo(chosen, chat)) ? [] : chosen
}

/** "The picture of the kite" is not just any picture, were it the only one. */
function calledIn<File extends { name: string }>(kept: readonly File[], what: string): Called<File> {
  const told = wordsSought(what)
  const { files, unclear = [] } = told ? filesNamed(kept, told) : { files: kept }
  return files.length + unclear.length > 0 ? filesNamed(kept, what) : { files: [] }
}

async function mayGo(files: readonly { name: string }[], chat: Chat): Promise<boolean> {
  const says = memorySays(chat)
  const title = files.map(({ name }) => cut(name, 80)).join(', ')
  const answer = await askOnce74(chat, {
    kind: 'file-delete',
    text: says('delete', { kind: 'note', title: literal(title), steps: 0 }),
    buttons: [
      { id: 'yes', label: says('yesDelete') },
      { id: 'no', label: says('keepIt') },
    ],
    outsideText: true,
  })
  return answer === 'yes'
}

/** "From my drive", "in the team drive", and not "I don't drive it any more" */
const inDrive =
  /(?:google|one|the|my|our|in|im|on|from|aus|vom|mon|ma|mi|meu|le|el|il|o|del|du|sur|en|su|no)[\s-]*drive(?!\p{L})|(?<!\p{L})(?:in|im|on|from|aus|vom|du|sur|en|del|su|no|do)\s(?:\p{L}+[\s-]){1,2}drive(?!\p{L})/iu

const both =
  /(?<!\p{L})(?:both|beiden?|ambos|ambas|(?:l[eao]s|[aio]s?) (?:dos|deux|due|dois|duas)|entramb[ei])(?!\p{L})|两个/u

/** Of each change of a file there is a copy, and the latest counts. */
const latestOf = <File extends { name: string; ts: number }>(all: readonly File[]): File[] => [
  ...new Map(all.toSorted((one, other) => one.ts - other.ts).map((one) => [one.name, one])).values(),
]

const titled = <File extends { name: string }>(file: File) => ({ ...file, title: file.name })

/** "The invoices" are several, and may all be meant. None where the user has gone on to something else. */
async function filesToGo<File extends Named & { name: string }>(
  found: readonly File[],
  mayBeAll: boolean,
  chat: Chat,
  words: LibrarySays,
): Promise<readonly File[]> {
  const offered = found.slice(0, mostOffered)
  const names = offered.map(({ name }) => name).join(', ')
  noteNames(chat, ...offered.map(({ name }) => name))
  const buttons = offered.map(({ name }, place) => ({ id: String(place), label: name }))
  const all = { id: 'all', label: words('all', { count: found.length }) }
  const choice = await askOnce74(chat, {
    kind: 'which-file',
    text: filesSays(chat)('work.which', { names }),
    buttons: mayBeAll ? [...buttons, all] : buttons,
  })
  return choice === 'all' ? found : offered.filter((_, place) => String(place) === choice)
}

/** "The invoice", where only one file is called like that. Each change of a file is one more of the same name: the latest counts. */
export async function openFile(
  what: string,
  chat: Chat,
  words: LibrarySays,
  isShared: boolean,
): Promise<string | null> {
  const kept = (await fileStore20.listAll()).toSorted((one, other) => other.ts - one.ts)
  const { files: found, unclear = [], areAll } = calledIn(kept, what)
  // "My pictures" are those that were made as well, and not just the one that was sent.
  if (areAll && soughtIn(what).length === 0) return null
  const [latest, ...others] = [...found, ...unclear]
  if (!latest || others.some(({ name }) => name !== latest.name)) return null
  // Of what was changed here there are copies. Of two that were sent, one may be somebody else's: the user picks it in the list.
  const isChanged = Object.values(state.chats).some((one) => one.messages.some(isCopy(latest.id)))
  if (!isChanged && others.length > 0 && !(await areSame([latest, ...others]))) return null
  await files.open(latest.id)
  noteNames(chat, latest.name)
  return words('shown', { name: literal(latest.name), isShared })
}

/** In a copy of the contract, one digit may be another one. */
async function areSame([one, ...others]: readonly { id: string }[]): Promise<boolean> {
  for (const { id } of [one!, ...others]) await fileStore20.ensure(id)
  return others.every(({ id }) => fileStore20.holdSame(one!.id, id))
}

const isCopy =
  (id: string) =>
  ({ changedFile }: Message): boolean =>
    changedFile?.attachmentId20 === id
