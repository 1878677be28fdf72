/*
 * Holds the ordered table that decides what happens to a message once it has been understood. A
 * row's `when` looks at the message, and its `act` either completes the turn or lets the order
 * fall through to the rows below. Much of the order is a rule in itself: narrow rows stand above
 * broad ones with the same intent, and rows that only note or alter something stand above the rows
 * that finish the work. Most of the work sits in modules that are imported when a row first needs
 * them, so the table itself stays light. The helpers at the end build conditions that depend on
 * whether building is possible.
 */
import { projectAtHand } from '#builder/finished/project-at-hand'
import { canBuild } from '#builder/wishes'
import { guard } from '#core/guard'
import { late, NotLoaded } from '#core/late'
import { state } from '#core/state'
import { beginsWithThis } from '#documents/ordered-document'
import { addressesIn } from '#rules/safety/reach'
import { struck } from '#rules/safety/struck'
import { type Asked, type Branch, is } from '#talk/given-to-branches'
import { setFeedLive83 } from '#talk/progress'
import { nothingDone, say } from '#talk/say'
import { remember, settleIntent } from '#understand/branches/before-all'
import { isMeantInstead } from '#understand/meant-instead'
import { understandSays } from '#understand/says'
import { takesBackKept } from '#understand/undo-words'
import { approvals, type Intent } from '#wishes/intents'
import { says } from '#wishes/said'
import { wishes } from '#wishes/table'

/** Without a connection it may not come: then the message is taken up later. */
function part<File>(load: () => Promise<File>): () => Promise<File> {
  // Gives back a function and not a promise, so nothing is fetched while the table is being set
  // up. The import starts when a row calls the loader.
  return () =>
    load().catch((cause) => {
      // A failed import reaches the caller as `NotLoaded`, which sets it apart from an error
      // thrown by the branch's own work. The first error is kept as the cause.
      throw new NotLoaded('What a message asks for', { cause })
    })
}

/**
 * Several rows may share one loader, as the three rows on browser tasks do. The module system
 * evaluates an imported module once, so state inside it is shared between these rows.
 */
const browserTask = part(() => import('#understand/branches/browser-task'))
const logins = part(() => import('#understand/branches/logins'))
const device = part(() => import('#understand/branches/device-for-results'))
const unclear = part(() => import('#understand/branches/unclear-order'))
const undo = part(() => import('#understand/branches/undo'))
const clock = part(() => import('#understand/branches/date-and-time'))
const page = part(() => import('#understand/branches/read-page'))
const assistant = part(() => import('#understand/branches/name-for-assistant'))
const madeHere = part(() => import('#understand/made-here'))
const goals = part(() => import('#understand/branches/goals'))
const tracked = part(() => import('#understand/branches/to-dos'))
const ideas = part(() => import('#understand/branches/ideas'))
const meetings = part(() => import('#understand/branches/meetings'))
const connections = part(() => import('#understand/branches/connections'))
const notes = part(() => import('#understand/branches/notes'))
const log = part(() => import('#understand/branches/life-log'))
const memory = part(() => import('#understand/branches/memory'))
const feed = part(() => import('#understand/branches/feed'))
const moved = () => import('#understand/branches/moved-instead')
const reminder = part(() => import('#understand/branches/reminder'))
const schedule = part(() => import('#understand/branches/tasks-and-routines'))
const codes = part(() => import('#understand/codes-told'))
const terminal = part(() => import('#understand/branches/commands'))
const browser = part(() => import('#understand/branches/browser'))
const mail = part(() => import('#understand/branches/mail'))
const buildIntake = part(() => import('#understand/branches/build-intake'))
const seeded = part(() => import('#understand/branches/seeded-build'))
const buildApproval = part(() => import('#understand/branches/build-approval'))
const papers = part(() => import('#understand/branches/documents'))
const voice = part(() => import('#understand/branches/voice'))
const questions = part(() => import('#understand/branches/question'))

/**
 * What is done about a message, from top to bottom. The first branch that completes the turn ends it; the others let the
 * order go on. A new feature adds its row, and its file is loaded when the row first applies.
 */
export const branches: Branch[] = [
  {
    name: 'an order about a build',
    when: ({ understanding }) => understanding.buildOrder,
    act({ chat, understanding: { buildOrder: order } }) {
      // Not awaited: the turn is completed at once, whatever comes of the order. `guard` is
      // therefore what stands around errors here, since the runner of the table sees nothing of
      // this promise. If no handler is set in `late`, the call does nothing.
      void guard('Carrying out an order about a build', async () => late.handleJobCommand20?.(order!, chat), undefined)
      return { handled: true }
    },
  },
  {
    name: 'what was deleted in the place of another',
    when: isMeantInstead,
    // `void` drops the result, so this row can't complete the turn: the order that is meant
    // instead still has to reach its own row. The taking back is awaited first.
    act: async (asked) => void (await (await undo()).takeBackLatest(asked)),
    optional: true,
  },
  { name: 'remember what was understood', when: () => true, act: (asked) => void remember(asked) },
  { name: 'settle the intent', when: () => true, act: (asked) => void settleIntent(asked) },
  {
    name: 'a yes that the user has not given',
    // Has to stay above the rows that act on a yes. 'a yes to a build' doesn't look at `fromUser`
    // itself, so an approving intent in a message that isn't the user's has to end here.
    when: ({ fromUser, understanding }) => !fromUser && approvals.includes(understanding.intent),
    act: () => nothingDone,
  },
  {
    name: 'a device for the results',
    when: ({ understanding }) => understanding.device150?.target,
    act: async (asked) => (await device()).chooseDevice(asked),
    optional: true,
  },
  {
    name: 'a sign-in code',
    when: ({ understanding }) => understanding.code,
    act: async (asked) => (await browserTask()).passCode(asked),
    optional: true,
  },
  {
    name: 'an answer for the browser',
    // Either form is enough, typed answer or choice; `passAnswer` gets the whole message and has
    // to tell them apart.
    when: ({ understanding }) => understanding.askAnswer || understanding.askChoice,
    act: async (asked) => (await browserTask()).passAnswer(asked),
    optional: true,
  },
  {
    name: 'another name for a browser task',
    // Both parts are needed. With an id and an empty title the row doesn't apply, so no task loses
    // its name.
    when: ({ understanding }) => understanding.browser?.renameJobId && understanding.browser.renameTitle,
    act: async (asked) => (await browserTask()).renameTask(asked),
    optional: true,
  },
  {
    name: 'outside services',
    when: ({ understanding }) => understanding.apiAsk88?.action,
    act: async (asked) => (await connections()).askService(asked),
    optional: true,
  },
  {
    name: 'models of the user',
    when: ({ understanding }) => understanding.vaultModelAnswer87 || understanding.modelAsk87?.action,
    // Three ways out: a handled outcome ends the turn; a model that was just chosen in small talk
    // lets the message go on with a note; everything else gives null and goes on unchanged.
    async act({ chat, understanding }) {
      const outcome = await late.handleVaultModelAsk87?.(chat, understanding)
      if (outcome?.handled) return { handled: true }
      // `chat.model76` is read after the handler has been awaited, so a choice it has just made
      // counts. Without a handler in `late`, `outcome` is undefined and no note is written.
      const isChosen = outcome && understanding.modelAsk87?.action === 'use' && chat.model76
      if (!isChosen || understanding.intent !== 'chat') return null
      // It answers this very message, and would say that it can't change the model.
      const { name } = (await import('#assistant/chat-model')).answererOf(chat)
      // Goes along with `handled: false`, so the message is still answered further on, now with
      // this text beside it. With an intent other than 'chat' the note is left out.
      const note = `[As the user has ordered, “${name}” answers in this chat from now on: that is you. Say so in a few words, and do what else the message wants.]`
      return { handled: false, note }
    },
    optional: true,
  },
  {
    name: 'saved logins, asked for in a broken form',
    when: ({ understanding }) => understanding.vaultDowngraded74,
    act: async () => (await logins()).tellLogins(),
    optional: true,
  },
  {
    name: 'what a room does by itself',
    when: ({ understanding }) => understanding.own,
    // What the wish gives back decides the turn: `true` completes it, nothing gives `nothingDone`,
    // an object is passed on, and text is said in the chat. A wish that isn't in the table, or has
    // no `act`, counts as nothing.
    act: async ({ chat, understanding: { own } }) => {
      const wish = wishes.find(({ name }) => name === own?.wish)
      const line = await wish?.act?.(own!.found, chat)
      if (line === true) return { handled: true }
      if (!line) return nothingDone
      // The object is spread last, so a `handled` of its own would win over the `false` here. This
      // check has to come before `say`, which is given text.
      if (typeof line === 'object') return { handled: false, ...line }
      // Text that isn't the wish's own answer is marked as coming from outside. The addresses
      // found in it are handed over as quoted, and none as known.
      return say(
        chat,
        line,
        wish?.isOwnAnswer ? {} : { outsideText: true, quotedLinks: addressesIn(line), knownLinks: [] },
      )
    },
  },
  {
    name: 'taking back what was kept',
    when: takesBackKept,
    // The same call as in the row for what was deleted in the place of another, but here its
    // result is returned and may complete the turn.
    act: async (asked) => (await undo()).takeBackLatest(asked),
  },
  {
    name: 'bringing back what an undo has deleted',
    when: ({ understanding }) => understanding.bringsBack,
    act: async (asked) => (await undo()).bringBack(asked),
  },
  {
    name: 'undo',
    when: is('undo'),
    // If there is no handler, or it gives back something falsy, the row answers null and the order
    // goes on instead of ending in silence.
    act: async ({ chat, text }) => ((await late.undoLastEdit20?.(chat, text)) ? { handled: true } : null),
  },
  {
    name: 'a record whose name several have, or none',
    when: ({ understanding }) => understanding.whichRecord,
    act: async (asked) => (await import('#understand/branches/any-record')).pickRecord(asked),
  },
  {
    name: 'all records of a kind, to be deleted',
    when: ({ understanding }) => understanding.allRecords,
    act: async (asked) => (await import('#understand/branches/all-records')).deleteAll(asked),
  },
  {
    name: 'something to remember, to forget or to recall',
    // A recall may come without `what`, as in asking for everything; any other action needs it.
    // Messages that aren't the user's never reach the memory through this row.
    when: ({ understanding, fromUser }) =>
      fromUser && (understanding.memory?.what || understanding.memory?.action === 'recall'),
    act: async (asked) => (await memory()).tendMemory(asked),
  },
  {
    name: 'a picture that nobody could see',
    when: is('offline_vision'),
    async act({ chat, said }) {
      // Searches from the end, so with several such pictures the latest is looked at. If the chat
      // has none, the user is told so instead.
      const message = chat.messages.findLast(({ smolvlm }) => smolvlm)
      if (!message) return say(chat, understandSays(said)('photo.offline'))
      await (await import('#chats/messages/offline-picture')).lookOffline(chat, message)
      return { handled: true }
    },
  },
  {
    name: 'an order that nobody could carry out as it stands',
    // Asking back needs somebody who can answer, so messages from elsewhere and work in the
    // background pass this row by.
    when: (asked) => is('clarify')(asked) && asked.fromUser && !asked.background,
    act: async (asked) => (await unclear()).askBack(asked),
  },
  {
    name: 'date and time',
    when: is('datetime'),
    act: async (asked) => (await clock()).tellTime(asked),
  },
  { name: 'mail', when: is('gmail'), act: async (asked) => (await mail()).tendMail(asked) },
  {
    name: 'changes at a connected service',
    when: is('connector_write'),
    act: async (asked) => (await import('#understand/branches/change-at-service')).changeService(asked),
  },
  {
    name: 'a project in another language',
    // Must stay above 'a file to be changed', which takes the same intents for an archive and
    // always completes the turn. An order to convert would then be carried out as a plain edit.
    when: (asked) =>
      projectAtHand(asked.chat) === 'archive' &&
      is('file_edit', 'update_app', 'edit_project', 'build_request')(asked) &&
      says(asked.text, 'program'),
    async act({ chat, text, understanding }) {
      // Without a target language `outcome` is falsy and null lets the order go on, for
      // 'file_edit' to the row for changed files. `true` completes the turn, and any other truthy
      // outcome is said as the answer.
      const language = (await import('#builder/plan/builds-with-plan')).convertTargetOf(text, understanding)
      const outcome = language && (await (await import('#builder/finished/zip-turns')).convertProject(chat, language))
      return outcome === true ? { handled: true } : outcome ? say(chat, outcome) : null
    },
  },
  {
    name: 'a document',
    // "I need this as a PDF" changes no file, whatever a model calls it.
    when: (asked) => is('office_file')(asked) || (is('file_edit')(asked) && beginsWithThis(asked.text)),
    act: async (asked) => (await papers()).tendPaper(asked),
  },
  {
    name: 'a file to be changed',
    // A project may have come as an archive.
    when: (asked) =>
      is('file_edit')(asked) || (is('update_app', 'edit_project')(asked) && projectAtHand(asked.chat) === 'archive'),
    // Completes the turn whatever `handleFileEdit51` gives back. Only an error thrown there gets
    // past this row.
    act: async ({ chat, text, files, generation }) => {
      const { handleFileEdit51, worksIn } = await import('#files/changes/change-file')
      // The progress shown belongs to the chat on the screen, so work in another chat leaves it
      // alone. It is set before the work begins, or it would come too late to be seen.
      if (state.currentChatId === chat.id) setFeedLive83(worksIn(chat))
      await handleFileEdit51(chat, text, files, generation)
      return { handled: true }
    },
  },
  {
    name: 'a picture or a video',
    when: is('image_gen'),
    // An empty `picture` counts like a missing one: both fall back to `what_user_wants`. The
    // untouched `text` is handed over as well.
    act: async ({ chat, text, understanding: { isVideo, picture = '', what_user_wants }, files }) => {
      const { orderInChat } = await import('#studio/chat-order')
      await orderInChat(chat, isVideo ? 'video' : 'image', picture || what_user_wants, files, text)
      return { handled: true }
    },
  },
  {
    name: 'files to be joined, packed or made smaller',
    when: is('file_work'),
    act: async (asked) => (await papers()).tendFiles(asked),
  },
  {
    name: 'tools',
    when: is('carbon_image', 'qr_code', 'password_gen', 'photo_edit'),
    // A falsy result becomes null, so a tool that did nothing doesn't use up the turn.
    act: async (asked) => ((await (await madeHere()).runToolFeature724(asked)) ? { handled: true } : null),
  },
  { name: 'the browser', when: is('browser_lifecycle'), act: async (asked) => (await browser()).useBrowser(asked) },
  {
    name: 'the open page',
    // Shares its intent with 'a page to read' and is the narrower of the two. Below that row it
    // could be passed over for the open page.
    when: (asked) => is('url_read')(asked) && asked.generation.browserIntent?.action === 'read_current',
    act: async (asked) => (await browser()).answerFromOpenPage(asked),
  },
  {
    name: 'a page to read',
    when: is('url_read'),
    act: async (asked) => (await page()).readPage(asked),
  },
  { name: 'saved logins', when: is('vault_query'), act: async (asked) => (await logins()).answerLogins(asked) },
  {
    name: 'what is to be built',
    // Runs before the build rows and gives nothing back, so requirements are noted first and the
    // same message then still starts, changes or approves a build.
    when: (asked) => asked.understanding.requirements.length > 0 && speaksOfBuild(asked),
    act: async (asked) => void (await buildIntake()).noteRequirements(asked),
    optional: true,
  },
  {
    name: 'a description that comes first',
    when: build('describe_first'),
    act: async (asked) => (await buildIntake()).listenFirst(asked),
  },
  {
    name: 'a description',
    when: build('describe_write'),
    act: async (asked) => (await buildApproval()).describe(asked),
  },
  {
    name: 'a build that is not wanted any more',
    when: build('cancel_build'),
    act: async (asked) => (await buildIntake()).cancelBuild(asked),
  },
  {
    name: 'a project to be stopped',
    when: build('stop_project'),
    act: async (asked) => (await buildIntake()).stopProject(asked),
  },
  {
    name: 'a build that brings its own plan along',
    // Once the chat has a `build`, any message of the user gets here whatever its intent, so
    // `beginSeeded` has to let go of what doesn't concern it. Otherwise the rows below would not
    // be reached.
    when: (asked) => asked.fromUser && canBuild() && (asked.chat.build || build('build_request', 'update_app')(asked)),
    act: async (asked) => (await seeded()).beginSeeded(asked),
  },
  {
    name: 'something to be built',
    when: build('build_request'),
    act: async (asked) => (await buildIntake()).proposeBuild(asked),
  },
  { name: 'the plan', when: build('show_plan'), act: async (asked) => (await buildApproval()).showPlan(asked) },
  {
    name: 'a yes to a build',
    when: build('confirm_spec', 'approve_plan', 'build_authorization'),
    act: async (asked) => (await buildApproval()).takeYes(asked),
  },
  {
    name: 'codes that were struck out, for what the user alone reads',
    when: lacksCode,
    // Changes `asked` in place, so rows further down that get the same object read the completed
    // understanding. It therefore has to stand above the rows for reminders, tracked items, tasks
    // and notes.
    act: async (asked) =>
      void Object.assign(asked, { understanding: (await codes()).withCodesTold(asked, asked.understanding) }),
    optional: true,
  },
  {
    name: 'a reminder',
    when: is('schedule_reminder'),
    // `??` passes on to the reminder only on null or undefined. Any other outcome of `moveInstead`
    // stands, and the reminder module isn't even loaded.
    act: async (asked) => (await (await moved()).moveInstead(asked)) ?? (await reminder()).setReminder(asked),
  },
  {
    name: 'a name for the assistant',
    when: is('rename_assistant'),
    act: async (asked) => (await assistant()).renameAssistant(asked),
  },
  { name: 'a number of the day', when: is('log_action'), act: async (asked) => (await log()).tendLog(asked) },
  {
    name: 'progress that counts in the log too',
    // Gives nothing back on purpose: the goal row below still has to take the same message, so one
    // report of progress can count in both places.
    when: ({ understanding }) => understanding.goal104?.action === 'log_progress',
    act: async (asked) => void (await log()).logBeside(asked),
    optional: true,
  },
  { name: 'a goal', when: is('goal_action'), act: async (asked) => (await goals()).tendGoals(asked) },
  { name: 'a tracked item', when: is('tracked_action'), act: async (asked) => (await tracked()).tendTracked(asked) },
  {
    name: 'a task for its time',
    when: is('schedule_action'),
    act: async (asked) => (await schedule()).tendTasks(asked),
  },
  { name: 'an idea', when: is('idea_action'), act: async (asked) => (await ideas()).tendIdeas(asked) },
  { name: 'a meeting', when: is('meeting_action'), act: async (asked) => (await meetings()).tendMeetings(asked) },
  {
    name: 'a connected service',
    when: is('connection_action'),
    act: async (asked) => (await connections()).tendConnections(asked),
  },
  { name: 'the Feed', when: is('feed_action'), act: async (asked) => (await feed()).tendFeed(asked) },
  { name: 'a note', when: is('note_action'), act: async (asked) => (await notes()).tendNotes(asked) },
  { name: 'a podcast', when: is('podcast_action'), act: async (asked) => (await voice()).tendPodcast(asked) },
  { name: 'a voice', when: is('voice_action'), act: async (asked) => (await voice()).tendVoice(asked) },
  { name: 'a command', when: is('terminal_command'), act: async (asked) => (await terminal()).showCommand(asked) },
  {
    name: 'an answer to a command',
    when: is('terminal_approval'),
    act: async (asked) => (await terminal()).answerCommand(asked),
  },
  {
    name: 'a change of the finished build',
    when: build('update_app', 'edit_project'),
    // Archives don't get this far with these intents, because 'a file to be changed' has already
    // completed their turn.
    act: async (asked) => (await buildApproval()).updateBuild(asked),
  },
  {
    name: 'a question that may be an order to build',
    when: is('question', 'chat'),
    // Shares 'question' and 'chat' with the web search below, so a search happens only if this row
    // lets the message go on.
    act: async (asked) => (await questions()).askAboutBuild(asked),
    optional: true,
  },
  {
    name: 'a question for the web',
    when: (asked) => is('question', 'chat', 'general_task')(asked) && asked.understanding.search?.query,
    act: async (asked) => (await questions()).search(asked),
    optional: true,
  },
]

/**
 * `canBuild` is asked anew for every message and not once while the table is set up. Being a
 * function declaration, this can be called by the table above it.
 */
function build(...intents: Intent[]): Branch['when'] {
  return (asked) => canBuild() && is(...intents)(asked)
}

/** What a model is to do at its time, it does without them. */
function lacksCode(asked: Asked): boolean {
  // True if something the user alone will read still holds the mark for a struck code. A tracked
  // item without a `schedule` counts, since only the kind 'task' is left out.
  const { understanding } = asked
  // Changing a note is found by its action and not by the intent, so it counts under other intents
  // too.
  const isOfUser =
    is('schedule_reminder', 'schedule_action', 'tracked_action')(asked) || understanding.note105?.action === 'update'
  // Turning the whole understanding into one string finds the mark at any depth, so a new field
  // needs no line here. The cheap checks come first.
  return isOfUser && understanding.schedule?.kind !== 'task' && JSON.stringify(understanding).includes(struck)
}

/** In small talk it is meant only where a build is being talked about. */
function speaksOfBuild({ chat, understanding: { intent } }: Asked): boolean {
  // Where nothing can be built, requirements aren't noted at all, whatever the intent.
  if (!canBuild()) return false
  const isTalk = intent === 'question' || intent === 'chat'
  return isTalk ? Boolean(chat.build) || chat.conv20?.stage !== 'LISTENING' : ofBuilds.includes(intent)
}
/**
 * Orders to cancel or stop aren't in the list, so requirements that come with them are not noted.
 * As a `const` below the table it may be read only once the module has loaded, which holds because
 * `speaksOfBuild` runs per message.
 */
const ofBuilds: readonly Intent[] = [
  'describe_first',
  'describe_write',
  'build_request',
  'confirm_spec',
  'approve_plan',
  'build_authorization',
  'show_plan',
  'update_app',
  'edit_project',
]
