import { isOfArchive, isToldLast, namesFile, projectAtHand } from '#builder/finished/project-at-hand'
import { isAtWork } from '#builder/job/lock'
import { builds } from '#builder/plan/apps-named'
import { hasProject, saysWhat, statedIn, statedNow } from '#builder/plan/requirements'
import { builderSays } from '#builder/says'
import { messageKey } from '#chats/message'
import { askedLast, lastSaid } from '#chats/messages/latest-answer'
import { justUndone } from '#chats/messages/take-back'
import { withoutPasted } from '#chats/others-words'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { canUndoFile, wasFileChangedNow } from '#files/changes/versions'
import { latestUndo } from '#kit/undo'
import { findMeant } from '#memory/find-record'
import { liveNotes } from '#memory/notes/notes'
import { isTimedOrLogged } from '#memory/undo-of-message'
import { fileCalled } from '#rules/builds/project-paths'
import type { Requirement } from '#rules/builds/requirements'
import { sitesIn } from '#rules/safety/reach'
import { begunLarge } from '#rules/text'
import {
  saysNo,
  saysOnly,
  saysThanks,
  saysThanksAlone,
  saysYes,
  statesMore,
  stopsWithReason,
  wantsWords,
} from '#wishes/answers'
import { folded, is, isThe, type Mark, type Piece, said, says } from '#wishes/said'
import type { Found, Order, Wish } from '#wishes/wish'

/** A plan leads nowhere unless somebody carries it out. */
export const canBuild = (): boolean => late.buildRunPass !== undefined

/** What a yes may be the answer to. */
const asking: readonly NonNullable<Chat['conv20']>['stage'][] = ['AWAITING_PLAN_APPROVAL', 'AWAITING_SPEC_CONFIRMATION']
const isAsking = (chat?: Chat) => chat?.conv20 !== undefined && asking.includes(chat.conv20.stage)
const isDescribed = ({ conv20, wantLedger20 }: Chat) =>
  Boolean(conv20?.stagedSpec20 ?? (conv20?.stage === 'AWAITING_DESCRIPTION' && wantLedger20?.requirements.length))

/** The user describes something first, and nothing is built before they say so. */
const isToldFirst = (chat?: Chat) => {
  const { stage, specConfirmed20, clarificationAsked114 } = chat?.conv20 ?? {}
  return stage === 'AWAITING_DESCRIPTION' && !specConfirmed20 && !clarificationAsked114
}

/** "That is all, build it now" says nothing of what it is. */
const isGoAhead = (text: string) => says(text, 'build') && saysYes(text, 'build', 'and', 'little', 'all', 'when')

/** Pressing such a button sends what stands on it. */
const isButton = (text: string) => builderSays.heard(text.trim(), 'yes', 'confirm', 'finish') !== null

/** Behind "All right, I won't build it" an "OK" begins nothing, unlike "Build it". */
const isRefused = (last: Message, text: string) =>
  builderSays.heard(last.content, 'stage.declined') !== null && !says(text, 'build')

/** A model may take an "OK" for the go-ahead that was said to something else. */
export function isSaidToBuild(text: string, chat: Chat): boolean {
  if (isButton(text) || !(saysYes(text) || saysThanksAlone(text))) return true
  const last = askedLast(chat)
  return last?.stageAction32 !== undefined && !isRefused(last, text)
}

/** "Please cancel the build" */
const ofStop = ['stop', 'quit', 'take', 'build', 'app', 'little'] as const

/** The answer to what the chat's build waits for. */
function answered(text: string, chat?: Chat): Order | null {
  if (!chat) return null
  const isStop = says(text, 'stop', 'quit', 'take') && saysOnly(text, ...ofStop)
  if (isAtWork(chat) && (isStop || stopsWithReason(text))) return { intent: 'stop_project' }
  // Whoever has gone on to something else may be saying yes to that.
  const last = askedLast(chat)
  const { lastUnderstanding20: before, stage, specConfirmed20 } = chat.conv20 ?? {}
  if (before && builderSays.heard(last?.content, 'couldBuild') && saysYes(text))
    return { ...before, intent: 'build_request' }
  const isAsked = last?.stageAction32 !== undefined && !isRefused(last, text)
  // "OK, then build it"
  const begins = says(text, 'yes', 'build') && saysYes(text, 'build', 'and')
  if (isAsking(chat) || (stage === 'AWAITING_DESCRIPTION' && specConfirmed20)) {
    if ((isAsked && begins) || isButton(text)) return { intent: 'build_authorization' }
    if (isAsked && saysNo(text)) return { intent: 'cancel_build' }
  }
  const isBegun = isGoAhead(text) || (begins && !saysYes(text))
  return isDescribed(chat) && isBegun ? { intent: 'build_authorization' } : null
}

const ways: Readonly<Record<string, Order>> = {
  begin: { intent: 'build_authorization' },
  stop: { intent: 'cancel_build' },
  show: { intent: 'show_plan' },
}

/** "Start already" may be said of something that was only talked about. */
function ordered(way: string, chat?: Chat): Order {
  const isNew = chat && !isAsking(chat) && !isDescribed(chat) && !chat.buildJob
  if (way !== 'begin' || !isNew) return ways[way] ?? ways.show!
  const requirements = toldBefore('', chat)
  return { intent: 'build_request', what_user_wants: requirements[0]?.claim ?? '', requirements }
}

/** In a chat that was opened to build something, or behind that question, a description needs no order. */
function isAskedFor(text: string, chat?: Chat): boolean {
  const last = lastSaid(chat)
  if (last) return builderSays.heard(last.content, 'whatFor') !== null && !saysNo(text)
  return chat?.build === true && !hasProject(chat)
}

/** Whoever says "build" wants these as software too. */
const program =
  /^(?:game|converter|tracker|dashboard|spiel|umrechner|juego|conversor|jeu|convertisseur|gioco|jogo|游戏|遊戲)$/i

/** "An app that …", and neither "an app icon" nor "a poem about an app". A list is one only where it's to be built. */
function isApp(what: string, isBuilt: boolean): boolean {
  const { pieces } = said(what)
  const isThing = ({ marks, text }: Piece) =>
    marks.has('app') || (isBuilt && (marks.has('list') || marks.has('task') || program.test(text)))
  const isLittle = ({ marks }: Piece) => marks.has('little') || marks.has('end') || marks.has('asks')
  const named = pieces.slice(pieces.findIndex((piece) => !isLittle(piece) || isThing(piece)))
  // The last one of "a converter app".
  const at = named.findIndex((piece, place) => isThing(piece) && !(named[place + 1] && isThing(named[place + 1]!)))
  const next = named[at + 1]
  // "Mach in der App die Pausen länger" speaks of one that is there.
  const before = pieces.slice(0, pieces.indexOf(named[0]!))
  if (at === 0 && is(before.at(-2), 'within') && isThe(before.at(-1))) return false
  return at >= 0 && !named.slice(0, at).some(isLittle) && (!next || isLittle(next))
}

/** What else is made, put and taken, in other rooms. */
const ofOthers = [
  'own',
  'list',
  'task',
  'notes',
  'goal',
  'amount',
  'remind',
  'resume',
  'toWeb',
  'offWeb',
  'when',
  'office',
  'meeting',
  'mail',
] as const
const unnamed: readonly Mark[] = ['little', 'it', 'app', 'please', 'end']

/** "Make it darker" and "Make the title larger", and neither "Put some music on" nor "Take out the photos" where it has none. */
function isOfApp(what: string, order: string, { buildJob }: Chat): boolean {
  const { pieces, marks } = said(what)
  if (ofOthers.some((mark) => marks.has(mark)) || (order && pieces[0]?.marks.has('some'))) return false
  const { files = {}, projectName = '' } = buildJob ?? {}
  // "Get rid of Flat Kitty" means all of it.
  const isItself = (piece: Piece) => folded(projectName).includes(folded(piece.text))
  const named = pieces.filter((piece) => !unnamed.some((mark) => piece.marks.has(mark)) && !isItself(piece))
  const text = folded(Object.values(files).join('\n'))
  const isThere = (piece: Piece) => piece.marks.has('look') || text.includes(folded(piece.text))
  // "Mach das Licht an" speaks of something else than “Mach es dunkler”.
  const isOfIt = says(order, 'turn') && !/^mache?(?: das)?$/i.test(order)
  return named.length > 0 && (isOfIt || named.some(isThere))
}

const pages = /page|site|seite|página|网页/i

/** Behind the thing, each is a requirement of its own. */
const feature = /[,:;—–，：]\s*| (?=(?:with|mit|con|avec|com) )/

/** In the user's own words, whatever a model has made of them. */
function requirementsIn(what: string, others: readonly string[], chat?: Chat): Requirement[] {
  const [first = '', ...features] = what.split(feature)
  const claims = [...features, ...others.filter(saysWhat)].map((one) =>
    begunLarge(one.replace(/^[-*•\s]+|[\s.!。！]+$/g, '')),
  )
  return [
    // Whoever describes on and on says at first what it is.
    statedNow(chat, isToldFirst(chat) && isDescribed(chat!) ? 'feature' : 'purpose', begunLarge(first)),
    ...claims.filter(Boolean).map((claim, place) => statedNow(chat, 'feature', claim, place + 2)),
  ]
}

/**
 * What the user has told of it in earlier messages, where a model has understood that they meant an app: "Build it now"
 * adds nothing to that. What others have written is meant only where it was shown last: "Build that"
 */
function toldBefore(app: string, chat?: Chat, isAll: boolean = !app): Requirement[] {
  const built = chat?.messages.findLastIndex(({ buildDone }) => buildDone) ?? -1
  const stems = folded(app).match(/[\p{L}\p{N}]{4}/gu) ?? []
  const said = (chat?.messages.slice(built + 1, -1) ?? []).filter(
    // "Remind me in 5 minutes" is no feature of a timer.
    (message) => message.role === 'user' && !isTimedOrLogged(messageKey(message)),
  )
  const told = said
    .map((message) => ({ message, text: message === said.at(-1) ? shownLast(message) : withoutPasted(message) }))
    .filter(
      ({ text }) => statesMore(text) && saysWhat(text) && (isAll || stems.some((stem) => folded(text).includes(stem))),
    )
  return told
    .slice(-mostTold)
    .map(({ message, text }, place) =>
      statedIn(message, app || place > 0 ? 'feature' : 'purpose', begunLarge(text), place + 1),
    )
}

/** Neither the question that a copied text came with, nor its sites: where an app sends anything, the user alone says. */
function shownLast(message: Message): string {
  const { content, pasted = [] } = message
  if (pasted.length === 0) return content.trim()
  const own = withoutPasted(message)
  const isNamed = (site: string) => own.includes(site)
  return sentences(wantsWords(own) ? pasted.join('\n') : content)
    .filter((one) => sitesIn(one).every(isNamed))
    .join('\n')
    .trim()
}

const back =
  /-en(?!\p{L})|(?<!\p{L})(?:it|this|that|das|es|dies|eso|esto|ello|ça|cela|ciò|questo|isso|isto|disso|daraus|davon|of|from|out of|as|als|von|aus|de|di|da|del?|en|ne|como|comme|come)(?!\p{L})|[它这那]个?|成|把/giu

/** "Make an app of it" says no more than "build it". */
const isOfTold = (clause: string) => clause.search(back) >= 0 && !saysWhat(clause.replace(back, ' '))

const mostTold = 8

const sentences = (text: string) => text.split(/\s*\n+\s*|(?<=[.!?])\s+|(?<=[。！？])/)

/** The project was built, sent or changed just now, so that "it" means it. */
const isAtHand = (chat?: Chat) =>
  projectAtHand(chat) === 'archive'
    ? chat!.messages.slice(-3).some((one) => one.ofArchive || isOfArchive(one))
    : chat !== undefined && isToldLast(chat)

/** "It", "the whole project" and "my code", and neither "this sentence" nor "the number". */
const isWhole = (what: string) =>
  said(what).pieces.every(({ marks }) =>
    (['little', 'it', 'all', 'own', 'onto', 'app', 'project', 'please', 'end'] as const).some((mark) =>
      marks.has(mark),
    ),
  )

const mostNamed = 12

const pathsOf = (chat?: Chat) => Object.keys(chat?.buildJob?.files ?? {})
const isOfBuild = (message: string, chat: Chat) => projectAtHand(chat) === 'build' && namesFile(message, chat)

const asText = /show|text/i

export const wishes: Wish[] = [
  {
    name: 'build',
    told: { way: 'begin, stop or show the plan' },
    isThere: canBuild,
    isNear: (chat) => isAsking(chat) || isAtWork(chat),
    sure: ['show/asks plan!', '*'],
    isSure: ({ plan }, clause, chat) => (plan ? isAsking(chat) : answered(clause, chat) !== null),
    needsNoOrder: () => true,
    offer: ({ way = '' }) => (way === 'begin' ? 'Build it' : way === 'stop' ? 'Stop building' : 'Show the plan'),
    order: ({ plan, way = '' }, clause, chat) => (plan ? ways.show! : (answered(clause, chat) ?? ordered(way, chat))),
  },
  {
    name: 'app',
    told: { app: 'app, site, game or program to build' },
    isCommon: true,
    offer: 'Build it',
    isThere: canBuild,
    signs: ['build', 'make app', 'make sheet', 'app own'],
    // What comes of it is a plan.
    makes: () => true,
    // "Build that page", of a mail: the user reads what is understood before anything is built.
    quotes: () => ['app'],
    sure: ['build/make what', 'what build/make what?', '*'],
    isSure({ build, make, what = '' }, clause, chat) {
      if (wantsWords(clause)) return false
      // "Make the garden app a lighter green" is said of one that is there.
      if (!build && isThe(said(what).pieces[0]) && builds().length > 0) return false
      // "Create a landing page" may mean another page of the project that is there.
      if (build ?? make) return isApp(what, build !== undefined) && !(hasProject(chat) && pages.test(what))
      return isAskedFor(clause, chat) && !saysThanks(clause)
    },
    needsNoOrder: ({ build, make }) => (build ?? make) === undefined,
    order({ what, app = '' }, clause, chat) {
      const [head = '', ...features] = (what ?? app).split(feature)
      // "An app of it, where I can write down my weight"
      const isOfIt = features.length > 0 && isOfTold(head)
      const isBack = isOfIt || isOfTold(clause)
      const name = isOfIt || (isBack && !saysWhat(app)) ? '' : (what ?? app)
      const isMore = what !== undefined || isBack || isGoAhead(clause)
      // "We are three flatmates and share chores", and then "now build the chores app", or "make an app of it"
      const told = isMore ? toldBefore(name, chat, isBack || !name) : []
      const others = isBack ? [] : sentences(clause).slice(what === undefined ? 0 : 1)
      // "Please" is none.
      const more = isOfIt
        ? features.filter(saysWhat).map((one, place) => statedNow(chat, 'feature', begunLarge(one), place + 1))
        : []
      const own = name || told.length === 0 ? requirementsIn(name || what || clause, others, chat) : more
      const isDescription = isToldFirst(chat) && !says(clause, 'build') && saysWhat(clause)
      return {
        intent: isDescription ? 'describe_write' : 'build_request',
        what_user_wants: name || told[0]?.claim || what || clause,
        requirements: isOfIt ? [...told, ...own] : [...own, ...told],
      }
    },
  },
  {
    name: 'describe',
    told: { project: 'what is told of something that is to be built only later' },
    isThere: canBuild,
    signs: ['words project', 'aim project'],
    isNear: isToldFirst,
    // What is noted are the user's own words.
    isHarmless: () => true,
    isStated: (_, clause) => statesMore(clause),
    order: (_, clause, chat) =>
      isToldFirst(chat)
        ? { intent: 'describe_write', requirements: requirementsIn(clause, [], chat) }
        : { intent: 'describe_first' },
  },
  {
    name: 'convert',
    told: { language: 'programming language to turn the whole project into' },
    isThere: canBuild,
    takesFiles: true,
    signs: ['program'],
    isPossible: (_, __, chat) => projectAtHand(chat) !== null,
    isMeant: (_, message) => says(message, 'program'),
    offer: 'Convert the project',
    sure: ['convert what? onto? program'],
    isSure: ({ what = '' }, _, chat) => projectAtHand(chat) !== null && isWhole(what),
    isOwnAnswer: true,
    act: async ({ program = '', language = program }, chat) =>
      (await import('#builder/finished/zip-turns')).convertProject(chat, language),
  },
  {
    name: 'zip',
    told: { name: 'what the ZIP of the project is to be called, if that was said' },
    isThere: canBuild,
    signs: ['zip'],
    sure: ['pass/fetch/words/make zip again?', 'rename zip onto? name'],
    isPossible: (_, __, chat) => projectAtHand(chat) !== null,
    isMeant: (_, message) => says(message, 'zip'),
    isSure: (_, __, chat) => projectAtHand(chat) !== null,
    reads: () => true,
    makes: () => true,
    isOwnAnswer: true,
    act: async ({ name = '' }, chat) => (await import('#builder/finished/zip-turns')).handZip(chat, name),
  },
  {
    name: 'source',
    told: { file: 'file of the app to hand over', way: 'send, or show as text' },
    isThere: canBuild,
    isNear: (chat, message) => isOfBuild(message, chat),
    isPossible: (_, __, chat) => projectAtHand(chat) === 'build',
    // "What does the code look like?" names no file, and the model does.
    isMeant: ({ file = '' }, message, chat) => isOfBuild(message, chat!) || fileCalled(pathsOf(chat), file) !== null,
    offer: 'Show the file',
    reads: () => true,
    makes: ({ way = '' }) => !asText.test(way),
    isOwnAnswer: true,
    async act({ file = '', way = '' }, chat) {
      const path = fileCalled(pathsOf(chat), file)
      const type = asText.test(way) ? 'print' : 'file'
      const { serveFileAsk } = await import('#builder/finished/files-on-request')
      await serveFileAsk(chat, chat.buildJob!, { type, path, want: file })
      return true as const
    },
  },
  {
    name: 'change',
    told: { change: 'what to mend or change in an app or project that was made, with its name' },
    names: () => state.jobShelf20.flatMap(({ name }) => name || []).slice(0, mostNamed),
    rather: noteChanged,
    isThere: canBuild,
    holds: ['change'],
    quotes: () => ['change'],
    takesFiles: true,
    isNear: (chat) => projectAtHand(chat) !== null || isAsking(chat),
    sure: ['make/put/take/move what', 'repair/rename what', 'convert what'],
    isSure: ({ make, move, take, what = '', repair, rename, convert }, clause, chat) =>
      // "Delete style.css?" asks, and "can you make it blue?" orders.
      (!/[?？]\s*$/.test(clause) || says(clause, 'could')) &&
      // Behind a build, a name is given to the build itself.
      (!(repair ?? rename) || projectAtHand(chat) === 'archive') &&
      isAtHand(chat) &&
      ((!convert && isOfApp(what, make ?? move ?? take ?? '', chat!)) || namesFile(what, chat!)),
    offer: 'Change the app',
    // "Nothing happens when I click" is said to have it mended.
    isStated: (_, clause) => statesMore(clause),
    order: ({ change }, clause, chat) =>
      projectAtHand(chat) === 'archive'
        ? { intent: 'file_edit' }
        : {
            intent: 'update_app',
            what_user_wants: change || clause,
            requirements: [statedNow(chat, 'feature', clause)],
          },
  },
  {
    name: 'undo',
    brief: '',
    told: { change: 'what was just done or changed, where it is to be as it was before' },
    isThere: canBuild,
    signs: ['undo'],
    isNear: (chat) => isAtHand(chat) || wasFileChangedNow(chat),
    isPossible: (_, __, chat) =>
      projectAtHand(chat) !== null ||
      canUndoFile(chat!) ||
      latestUndo(chat!.id) !== null ||
      justUndone(chat!).length > 0,
    offer: 'Undo the change',
    // “Forget it”, and then “hm, I do need that”: what was just taken back comes again. “That too” goes one step further.
    order: (_, clause, chat) => ({
      intent: 'undo',
      ...(chat && justUndone(chat).length > 0 && !says(clause, 'undo', 'too') && { bringsBack: true as const }),
    }),
  },
]

/** “Shoe size | shoe size 36”: an app has one column, and a note of that name is there. */
function noteChanged({ change = '' }: Found): { name: string; found: Found } | null {
  const [what = '', text = '', ...others] = change.split('|').map((part) => part.trim())
  const isApp = state.jobShelf20.some(({ name = '' }) => folded(name) === folded(what))
  const isNote = text !== '' && others.length === 0 && !isApp && findMeant(liveNotes(state.notes74), what).length > 0
  return isNote ? { name: 'correct', found: { what, text } } : null
}
