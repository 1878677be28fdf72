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
import { changesSays } from '#connectors/changes/says'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { offerUndo } from '#kit/undo'
import { bringBack, dayOf, handAgain, pageOf, passOn, putOnline } from '#library/apps'
import { deleteFile, openFile } from '#library/file-orders'
import { called, meant, mostOffered, soughtIn, wordsSought } from '#library/names'
import { type LibrarySays, librarySays } from '#library/says'
import { openLibrary116 } from '#library/screen'
import { thoseMeant } from '#memory/ask-which-is-meant'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { fileCalled } from '#rules/builds/project-paths'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { begunLarge, cut } from '#rules/text'
import { withHalfOfDay } from '#rules/time/half-of-day'
import { folded, said, says as saysAny } from '#wishes/said'

/** Does what was said with something from the Library. The answer is what is said of it; true where that has been said. */
export async function tend(way: string, about: string | BuildJob, name: string, chat: Chat): Promise<string | true> {
  const words = librarySays(chat)
  if (!about) return opens(way) && !asksForApps(chat) ? search(words, '', chat) : listing(words)
  if (typeof about === 'string' && wantsAll(way, about)) return listing(words)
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

/** "Show my apps" means none of them, though one is called "Weather app". */
const wantsAll = (way: string, what: string) =>
  (way === 'show' || (way === 'open' && builds().length > 1)) && areApps(what) && called(what, false).length === 0

function areApps(what: string): boolean {
  const sought = soughtIn(what)
  return sought.length > 0 && sought.every(({ marks }) => marks.has('app'))
}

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
  return opens(way) && areApps(what) ? listing(words) : search(words, what, chat)
}

/** "Show me all that I made" wants the pictures and documents as well. */
const asksForApps = ({ messages }: Chat): boolean =>
  saysAny(messages.findLast(({ role }) => role === 'user')?.content ?? '', 'app', 'built')

/** An app that was built in a temporary chat is on no shelf, and stays in that chat. */
async function isBroughtHere(chat: Chat, ids: readonly string[]): Promise<boolean> {
  const isOwn = isTemporary(chat) && ids.includes(chat.buildJob?.jobId20 ?? '')
  return isOwn && (await import('#builder/finished/undo')).bringHere(chat)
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
    return `${nameOf(one)} · ${alike[0] === one ? words('newest') : `${dayOf(at, words)}, ${withHalfOfDay(hour.format(at))}`}`
  })
}

const mostListed = 20
