import { isOnlyHere } from '#builder/delivery/only-here'
import type { BuildJob } from '#builder/job/job-record'
import {
  builds,
  inWhichChat,
  type Named,
  namedIn,
  nearIn,
  otherNamed,
  othersNamed,
  speaksOfOther,
} from '#builder/plan/apps-named'
import { hasProject } from '#builder/plan/requirements'
import { askOnce74 } from '#chats/ask-once'
import { holdsOthersWords, isSentence, noteNames } from '#chats/others-words'
import { changesSays } from '#connectors/changes/says'
import { isUsable } from '#connectors/records'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { type Named as Called, filesNamed } from '#files/files-named'
import { filesSays } from '#files/says'
import { fileStore20 } from '#files/store'
import { offerUndo } from '#kit/undo'
import { bringBack, dayOf, handAgain, pageOf, passOn, putOnline } from '#library/apps'
import { files, known } from '#library/files'
import { meant } from '#library/names'
import { type LibrarySays, librarySays } from '#library/says'
import { openLibrary116 } from '#library/screen'
import { thoseMeant } from '#memory/ask-which-is-meant'
import { findNear, isPlainlyMeant } from '#memory/find-record'
import { memorySays } from '#memory/says'
import { thoseToldApart } from '#memory/told-apart'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { fileCalled } from '#rules/builds/project-paths'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { servicesWith } from '#rules/services'
import { begunLarge, cut } from '#rules/text'
import { folded, said, says as saysAny } from '#wishes/said'
import { namesOutside } from '#wishes/services'

/** Does what was said with something from the Library. The answer is what is said of it; true where that has been said. */
export async function tend(way: string, about: string | BuildJob, name: string, chat: Chat): Promise<string | true> {
  const words = librarySays(chat)
  if (!about) return opens(way) && !asksForApps(chat) ? search(words, '', chat) : listing(words)
  const what = typeof about === 'string' ? about : (about.projectName ?? '')
  const ids = typeof about === 'string' ? await appsCalled(what, way, chat) : [about.jobId20!]
  const found = state.jobShelf20.filter(({ id }) => id !== null && ids.includes(id))
  const named = found.map((record) => ({ id: record.id!, title: record.name, record }))
  const one = named.length > 1 ? await whichOf(named, what, chat, words) : named[0]
  if (one === null) return true
  if (one) return does(way, one.record, name, chat, words)
  if ((opens(way) || way === 'download') && (await isBroughtHere(chat, ids))) return true
  return ids.length > 0 ? notFinished(words, ids[0]!) : tendOther(way, what, chat, words)
}

const opens = (way: string) => way === 'open' || way === 'show'

/** By its name, by what the one at hand is about, or by what a model takes it for. What is to be deleted has to be named. */
async function appsCalled(what: string, way: string, chat: Chat): Promise<string[]> {
  const ids = meant(what)
  if (ids.length > 0 || way === 'delete') return ids
  if (isAbout(chat.buildJob, what)) return [chat.buildJob!.jobId20!]
  // "The cooking app" may be the recipe box.
  const isOfSome = soughtIn(what).some(({ marks }) => !marks.has('app'))
  return isOfSome && saysAny(what, 'app') ? (await appsMeant([], what, chat)).map(({ id }) => id) : []
}

/** What is no app that was built: a file of the one at hand, one that was sent or made, or whatever else the Library finds. */
async function tendOther(way: string, what: string, chat: Chat, words: LibrarySays): Promise<string | true> {
  if (way.endsWith('line')) return words('unknown', { what: literal(what) })
  // Which of several goes, only the user can say.
  if (way === 'delete')
    return (await deleteFile(what, chat, words)) ?? `${await search(words, what)} ${words('notDeleted')}`
  const isGiven = opens(way) || way === 'download'
  const path = isGiven && hasProject(chat) && fileCalled(Object.keys(chat.buildJob!.files ?? {}), what)
  if (path) {
    const { serveFileAsk } = await import('#builder/finished/files-on-request')
    await serveFileAsk(chat, chat.buildJob!, { type: 'file', path, want: what })
    return true
  }
  const shown = (isGiven || way === 'share') && (await openFile(what, chat, words, way === 'share'))
  if (shown) return shown
  const sought = soughtIn(what)
  const areApps = opens(way) && sought.length > 0 && sought.every(({ marks }) => marks.has('app'))
  return areApps ? listing(words) : search(words, what, chat)
}

/** "Show me all that I made" wants the pictures and documents as well. */
const asksForApps = ({ messages }: Chat): boolean =>
  saysAny(messages.findLast(({ role }) => role === 'user')?.content ?? '', 'app', 'built')

/** An app that was built in a temporary chat is on no shelf, and stays in that chat. */
async function isBroughtHere(chat: Chat, ids: readonly string[]): Promise<boolean> {
  const isOwn = isTemporary(chat) && ids.includes(chat.buildJob?.jobId20 ?? '')
  return isOwn && (await import('#builder/finished/undo')).bringHere(chat)
}

/** A file that was sent or made here, by its name. Undefined where none of them is named alone, and true where the user has gone on. */
async function deleteFile(what: string, chat: Chat, words: LibrarySays): Promise<string | true | undefined> {
  // What lies in a drive is none of these, and can't be deleted from here.
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  if (namesOutside(order) || inDrive.test(order)) {
    const drives = servicesWith(({ isMy }) => isMy?.includes('drive')).filter(({ id }) => isUsable(id))
    const drive = drives.find(({ name }) => folded(order).includes(folded(name))) ?? drives[0]
    return drive && changesSays(chat)('write.unknown', { service: drive.name })
  }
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
  if (chosen.length === 0) return true
  // Whoever has sent a file has named it, and may have written there which one is always meant.
  const isCalledOtherwise = told.length > 0 && chosen.some((one) => findNear([one], what).length === 0)
  const isSteered = holdsOthersWords(chat) || kept.some(({ name }) => isSentence(name.replace(/\.\w+$/, ''), chat))
  if (isCalledOtherwise && isSteered && !(await mayGo(chosen, chat))) return true
  const list = new Intl.ListFormat(words.tongue)
  const goBack: (() => unknown)[] = []
  for (const one of chosen) {
    known.set(one.id, one)
    goBack.push((await files.remove!(one.id)) ?? (() => {}))
  }
  const names = list.format(chosen.map(({ name }) => name))
  noteNames(chat, ...chosen.map(({ name }) => name))
  const name = literal(names)
  const said = tellingOf('', chat.messages)
  const comeBack = () => Promise.all(goBack.map((back) => back()))
  offerUndo(words('isDeleted', { name: names }), comeBack, { back: words('isBack', { name }), said })
  return words('deleted', { name, wasOnline: false })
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

/** The "wedding" page may be called anything else. */
function isAbout(job: BuildJob | null | undefined, what: string): boolean {
  const told = folded(job?.specText20 ?? '')
  const words = said(what).pieces.flatMap(({ text, marks }) => (marks.size === 0 ? folded(text) : []))
  return Boolean(job?.jobId20) && words.length > 0 && words.every((word) => told.includes(word))
}

/**
 * For a message that wants an app changed: brings the one that it means into its chat, where that isn't the one at hand. The answer is
 * what keeps it from that, and false where the user was asked which one and has gone on to something else.
 */
export async function openFor(text: string, told: string, chat: Chat): Promise<string | boolean> {
  const here = hasProject(chat) ? chat.buildJob! : null
  const named = here ? (otherNamed(text, here) ?? othersNamed(text, here)) : namedIn(`${text} ${told}`)
  const like = here || named.length > 0 ? named : nearIn(told)
  const found = isPlainlyNamed(like, `${text} ${told}`, here !== null)
    ? like
    : await appsMeant(like, told || text, chat)
  const words = librarySays(chat)
  const asked = found[0]?.isDoubtful && changesSays(chat)('event.which', { name: cut(text, 60) })
  const only = found.length > 1 || asked ? await whichOf(found, text, chat, words, asked) : found[0]
  if (only === null) return false
  if (!only || only.id === here?.jobId20) return true
  const record = state.jobShelf20.find(({ id }) => id === only.id)
  if (!record) return (await isBroughtHere(chat, [only.id])) || notFinished(words, only.id)
  // Its files are nowhere else yet.
  if (here && !state.jobShelf20.some(({ id }) => id === here.jobId20))
    return words('hereFirst', { name: literal(here.projectName || words('unnamed')) })
  return (await bringBack(record, chat, words)) || true
}

/** Its whole name was said, or nothing speaks of another than the one at hand. */
function isPlainlyNamed(found: readonly Named[], text: string, isAtHand: boolean): boolean {
  const [one, ...others] = found
  const isOne = one !== undefined && others.length === 0 && !one.isDoubtful
  return isAtHand ? (!one && !speaksOfOther(text)) || isOne : isOne && folded(text).includes(folded(one.title))
}

/** What a model takes a message to speak of, among all that was built: "the app for the choir" may be the songbook. */
async function appsMeant(like: Named[], told: string, chat: Chat): Promise<Named[]> {
  const lineOf = (build: Named) => [build.title, inWhichChat(build)].filter(Boolean).join(', from the chat ')
  const { meant, several } = await thoseMeant(chat, told, builds(), lineOf)
  return [meant, several].find(({ length }) => length > 0) ?? like
}

const mostOffered = 5

/** Null when the user has gone on to something else. */
async function whichOf<T extends Named>(
  found: readonly T[],
  what: string,
  chat: Chat,
  words: LibrarySays,
  question?: string,
): Promise<T | null> {
  const offered = found.slice(0, mostOffered)
  const names = toldApart(offered, words)
  const choice = await askOnce74(chat, {
    kind: 'which-app',
    text: question ?? words('several', { what: literal(cut(what, 60)), names: names.map(literal).join(', ') }),
    buttons: names.map((label, place) => ({ id: String(place), label })),
  })
  return offered[Number(choice ?? Number.NaN)] ?? null
}

async function does(
  way: string,
  record: ShelfRecord,
  wanted: string,
  chat: Chat,
  words: LibrarySays,
): Promise<string | true> {
  const name = literal(record.name || words('unnamed'))
  const { renameBuild, unpublish, deleteBuild, wayBackTo } = await import('#builder/finished/finished-builds')
  /** Where the link opens on this computer alone, the file is what can be passed on. */
  const withFile = async (said: string) => {
    const page = pageOf(record)
    const isOfUse = page === '' || !said.includes(page) || !isOnlyHere(page)
    return isOfUse || (await passOn(record, chat, words, said)) ? said : true
  }
  switch (way) {
    case 'share': {
      const [first, second] = [pageOf(record), record.workerUrl && record.nodeUrl]
      if (!first) return words('notOnline', { name })
      const links = `${words('link', { name })}\n${first}${second ? `\n${words('second')} ${second}` : ''}`
      return withFile(isOnlyHere(first) ? `${links}\n\n${words('onlyHere')}` : links)
    }
    case 'put online':
      return withFile(await putOnline(record, words))
    case 'download':
      return (await handAgain(record, chat, words)) || true
    case 'rename': {
      if (!wanted.trim()) return words('newName', { name })
      const isRenamed = await renameBuild(record, wanted)
      return words('renamed', { name, now: literal(record.name) }) + (isRenamed ? '' : words('stillOldName'))
    }
    case 'pin':
    case 'unpin': {
      const id = `build:${record.id}`
      const others = (state.library105.pinned ?? []).filter((one) => one !== id)
      state.library105.pinned = way === 'pin' ? [id, ...others] : others
      save()
      return words(way === 'pin' ? 'pinned' : 'unpinned', { name })
    }
    case 'take offline': {
      const waiting = await unpublish(record)
      return waiting.length > 0
        ? words('offlineBut', { name, waiting: words('left', { addresses: waiting.join(', ') }) })
        : words('offline', { name })
    }
    case 'delete': {
      const wasOnline = pageOf(record) !== ''
      const goBack = wayBackTo(record)
      const waiting = await deleteBuild(record.id!)
      offerUndo(words('isDeleted', { name: record.name }), goBack, {
        back: words('isBack', { name }),
        said: tellingOf('', chat.messages),
      })
      return waiting.length > 0
        ? words('deletedBut', { name, waiting: words('left', { addresses: waiting.join(', ') }) })
        : words('deleted', { name, wasOnline })
    }
    default:
      return (await bringBack(record, chat, words)) || true
  }
}

/** It has no place on the shelf yet. */
async function notFinished(says: LibrarySays, id: string): Promise<string> {
  await openLibrary116(id)
  return says('unfinished')
}

/** "The invoice", where only one file is called like that. Each change of a file is one more of the same name: the latest counts. */
async function openFile(what: string, chat: Chat, words: LibrarySays, isShared: boolean): Promise<string | null> {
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

/** A picture, a file or a note: the Library finds it by what it says. */
async function search(says: LibrarySays, what: string, chat?: Chat): Promise<string> {
  const wanted = wordsSought(what)
  const here = wanted || !chat ? [] : filesHere(chat)
  if (here.length > 0) return says('here', { names: here.map((name) => `- ${literal(name)}`).join('\n') })
  await openLibrary116('', wanted)
  return wanted ? says('found', { wanted: literal(wanted) }) : says('library')
}

/** "What files have I sent in this chat?" wants no others. */
function filesHere({ messages }: Chat): string[] {
  const asked = messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const names = messages.flatMap(({ files = [] }) => files.map(({ name }) => name))
  return saysAny(asked, 'talk') ? [...new Set(names)] : []
}

const wordsSought = (what: string): string =>
  soughtIn(what)
    .map(({ text }) => text)
    .join(' ')
const soughtIn = (what: string) => said(what).pieces.filter(({ marks }) => !lead.some((mark) => marks.has(mark)))
/** "The photo of the lake" may be called by anything but the lake. */
const lead = ['little', 'own', 'some', 'end', 'please', 'stored', 'onto', 'off', 'all', 'whatever'] as const

function listing(words: LibrarySays): string {
  const pinned = new Set(state.library105.pinned)
  const isPinned = ({ id }: ShelfRecord) => pinned.has(`build:${id}`)
  const records = state.jobShelf20.toSorted(
    (one, other) => Number(isPinned(other)) - Number(isPinned(one)) || other.at - one.at,
  )
  if (records.length === 0) return words('none')
  const lines = records.slice(0, mostListed).map((record) => {
    const page = pageOf(record)
    const about = [
      isPinned(record) && words('isPinned'),
      page && `[${words('isOnline')}](${page})`,
      dayOf(record.at, words),
    ]
    return `- **${literal(begunLarge(record.name) || words('untitled'))}** · ${about.filter(Boolean).join(' · ')}`
  })
  const more = records.length > mostListed ? [`- ${words('more', { left: records.length - mostListed })}`] : []
  return `${words('apps')}\n${[...lines, ...more].join('\n')}\n\n${words('hint', { name: literal(records[0]!.name) })}`
}

/** By their names, and those of one name by when they were made: the latest stand first. */
function toldApart(found: readonly Named[], words: LibrarySays): string[] {
  const nameOf = ({ title }: Named) => title || words('unnamed')
  const hour = new Intl.DateTimeFormat(words.tongue, { timeStyle: 'short' })
  return found.map((one) => {
    const alike = found.filter((other) => nameOf(other) === nameOf(one))
    const { at = 0 } = state.jobShelf20.find(({ id }) => id === one.id) ?? {}
    if (alike.length === 1) return nameOf(one)
    return `${nameOf(one)} · ${alike[0] === one ? words('newest') : `${dayOf(at, words)}, ${hour.format(at)}`}`
  })
}

const mostListed = 20
