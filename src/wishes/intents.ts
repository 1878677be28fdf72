import { isRecord } from '#core/readers'
import type { Requirement } from '#memory/ledger'
import type { LiveAsk } from '#rules/asks/live-asks'
import type { VaultQuestion } from '#rules/pages/saved-logins'
import {
  anything,
  choice,
  flag,
  type Kind,
  like,
  listOf,
  open,
  orNull,
  record,
  start,
  usually,
  type ValueOf,
  values,
  whole,
  wish,
  words,
} from '#wishes/kinds'

/**
 * Everything that a message can ask for, in words that a model is told them by. A model, the checks and the dispatcher
 * share these names.
 */
export const intents = {
  describe_first: 'wants to describe a project before anything is built; never said of explaining what exists already',
  describe_write: 'describes the project, without asking for it to be built',
  build_request: 'asks for an app, a website or another program to be built',
  confirm_spec: 'confirms the description that was shown',
  approve_plan: 'approves the plan that was shown',
  build_authorization: 'gives the go-ahead to build the plan that was shown',
  terminal_approval: 'approves the command or skill that waits for a yes',
  cancel_build: 'cancels the build',
  update_app: 'wants the finished build changed',
  edit_project: 'wants files of the finished build edited',
  stop_project: 'stops the work on the project',
  open_browser: 'wants a site opened, or something done on a site',
  image_gen: 'wants a picture or a video made',
  terminal_command: 'wants a command run',
  vault_query: 'asks which sites and accounts have a saved login',
  question: 'asks something',
  chat: 'talks',
  general_task: 'wants something written, explained, translated or worked out in the reply',
  show_plan: 'wants to see the plan',
  clarify: 'cannot be understood, also with what was said before',
  undo: 'wants the latest change of files undone',
  schedule_reminder: 'wants to be reminded, or promises to do something',
  browser_lifecycle: 'wants the open browser closed, minimised, moved to another tab or to another address',
  url_read: 'wants to know what a page says',
  datetime: 'asks for the time or the date',
  carbon_image: 'wants code drawn as a picture',
  office_file: 'wants a new Word document, presentation or Excel workbook',
  qr_code: 'wants a QR code',
  password_gen: 'wants a password made up',
  photo_edit: 'wants to edit a picture by hand',
  dance: 'wants you to dance',
  amend_answer: 'corrects your previous answer, also by saying that nothing was to be built',
  file_edit: 'wants a file changed that was attached, or that you have made, and given back',
  offline_vision: 'wants the picture that could not be read looked at on this device',
  gmail: 'wants mail searched, read, sent or answered',
  rename_assistant: 'gives you another name',
  goal_action: 'is about a goal of the user',
  tracked_action: 'is about something that the user keeps track of',
  feed_action:
    'is about the Feed, the short notes that the app writes for the user: to read it, get new notes, change what it is about, or end the notes and suggestions',
  schedule_action: 'is about scheduled tasks or a page that is watched',
  idea_action: 'is about a saved idea',
  note_action: 'is about a note',
  meeting_action: 'is about a meeting and its recap',
  log_action:
    'wants a number of their day kept, such as kilometres, hours of sleep or money spent, or asks what such numbers come to',
  connection_action:
    'asks about a connection to a service, or ends one; also asks what all connected services together have to tell, or what was read there',
  connector_write: 'wants something changed on a connected service',
  podcast_action:
    'wants a podcast or an episode of one made, published, played or listed; also one made of this conversation',
  voice_action: 'wants another voice for reading aloud, an answer read aloud, or a recording written down',
} as const

export type Intent = keyof typeof intents

export const INTENT20: readonly Intent[] = Object.keys(intents) as Intent[]

/** Each of them answers a question or a wait, so only the user can mean it. */
export const approvals: readonly Intent[] = ['confirm_spec', 'approve_plan', 'build_authorization', 'terminal_approval']

const name = words(120)
const yesOrNo = orNull(choice('yes', 'no'))

const apiArguments = values({
  state: choice('open', 'closed', 'all'),
  number: like(/^[1-9]\d{0,9}$/, 'digits as text'),
  path: words(500),
  query: words(256),
  when: choice('today', 'tomorrow', 'this week'),
  readTier: choice('allow', 'ask', 'deny'),
  person: name,
  level: name,
})

/** The tools take these as they are, so each has a value. */
export const toolArguments = values({
  kind: choice('carbon', 'qr', 'password', 'photo_edit'),
  code: start(20_000),
  content: start(2000),
  length: usually(whole(1, 4096), 16),
  lowercase: usually(flag, true),
  uppercase: usually(flag, true),
  numbers: usually(flag, true),
  symbols: usually(flag, true),
  image_ref: usually(choice('current', 'latest', 'none'), 'none'),
})

const vaultOperation = choice('LIST', 'CHECK_ACCOUNT', 'CHECK_HOST', 'AUDIT')

export function isVaultOperation(value: unknown): boolean {
  return vaultOperation.read(value) !== undefined
}

/** It is answered as a whole or not at all: half of it would ask something else. */
export function validateVaultIntent20(query: unknown): query is VaultQuestion {
  if (!isRecord(query) || !isVaultOperation(query.operation) || typeof query.asks_for_secret !== 'boolean') return false
  const { host = null } = query
  return host === null || (typeof host === 'string' && host.length <= 253 && !/[\s/\\]/.test(host))
}

const vaultQuestion: Kind<VaultQuestion> = {
  says: `{"operation": ${vaultOperation.says}, "asks_for_secret": ${flag.says}, "host": text | null}`,
  read: (value) => (validateVaultIntent20(value) ? value : undefined),
}

const addresses: Kind<string | string[]> = {
  says: 'address | [address, …]',
  read: (value) => words().read(value) ?? listOf(words()).read(value),
}

/**
 * What an understanding carries beside its intent, its want and its requirements. The types, the checks and what a model
 * is told are all made from these rows; a new feature adds its own at the end.
 */
export const fields = {
  missing: { kind: listOf(words()), about: 'open questions about the project' },
  conflicts: { kind: listOf(anything), about: 'what in the description contradicts itself' },
  continues_pending_ask: { kind: flag, about: 'the message only corrects or continues what was asked before' },
  url: { kind: words(), about: 'the page to read' },
  browser: {
    kind: record({
      url: words(),
      urls: listOf(words()),
      instruction: words(),
      choice: choice('mychrome', 'cloud'),
      product: words(),
      productCheck: flag,
      profile: words(),
      renameJobId: words(),
      renameTitle: words(),
    }),
    about:
      'the site to open and the work to do there; "mychrome" is the user\'s own browser. "product" names a product whose page is to be read. The last two give a browser task another title',
  },
  lifecycle: {
    kind: record({
      action: choice('open', 'close', 'navigate', 'switch', 'switch_tab', 'minimize'),
      url: words(),
      urls: listOf(words()),
      instruction: words(),
      browserChoice: choice('mychrome', 'cloud'),
    }),
    about: 'what becomes of the open browser',
  },
  search: { kind: record({ query: words() }), about: 'what to search the web for, when the answer needs it' },
  datetime: { kind: record({ which: choice('now', 'today', 'tomorrow', 'yesterday') }), about: 'the day asked for' },
  schedule: {
    kind: record({
      kind: words(),
      text: words(),
      args: open(
        '{"at": once, YYYY-MM-DD HH:MM as reckoned from "Now"; or "time": HH:MM, or a list of them, with "days": [1 for Monday, …] or "monthly_day"; or "every_minutes" with "between": [HH:MM, HH:MM]; or "on": "startup", when the app opens, or "idle" with "after_minutes" of quiet}',
      ),
    }),
    about:
      'a reminder: "kind" is "say", "text" holds its words; where you are to find out or write something each time, "kind" is "task" and "text" the order. "args" may also name a chat to deliver in ("deliverChat"), a page to check ("pageUrl") and hours of silence ("quietHours": HH:MM-HH:MM), and have "speak" true to be read aloud',
  },
  terminal: {
    kind: record({
      command: words(),
      source: like(/\S/, 'text'),
      target: words(),
      directory: words(),
      purpose: words(),
    }),
    about: 'the exact command. "source" is "none" when the user gave no command',
  },
  rename: { kind: record({ name: words(), newName: words() }), about: 'your new name' },
  code: { kind: words(), about: 'a sign-in code that the message brings, when the prompt shows a wait for one' },
  askAnswer: { kind: words(), about: 'the answer to the question of a browser task that the prompt shows' },
  askChoice: { kind: orNull(words()), about: 'the id of the choice which that answer picks' },
  device150: { kind: record({ target: words() }), about: 'the paired device that results are to go to' },
  refers_to_prior_image: { kind: flag, about: 'the message is about a picture from earlier in the chat' },
  image_reference_type: { kind: choice('latest', 'specific', 'none'), about: 'which earlier picture' },
  study91: { kind: orNull(values({ course: name })), about: 'the saved course that the message is about' },
  tool: {
    kind: usually(orNull(toolArguments), null),
    about:
      'for carbon_image, qr_code, password_gen and photo_edit: the code to draw, the content of the QR code, the length of the password and what it is made of, the picture',
  },
  office: { kind: orNull(choice('word', 'slides', 'sheet', 'pdf')), about: 'for office_file' },
  picture: {
    kind: words(4000),
    about:
      'for image_gen: all that it shows, in the language of the user. Where it is to be like an earlier one, also what stays',
  },
  vault_query: {
    kind: vaultQuestion,
    about: 'what is asked of the saved logins. "asks_for_secret" says whether a password is wanted',
  },
  modelAsk87: {
    kind: orNull(wish(['use', 'remove'], { model: name, service: name })),
    about:
      'only when the user wants you to use, add or remove a model of their own. Null when the user only asks about one',
  },
  apiAsk88: {
    kind: orNull(
      wish(
        ['use', 'connect', 'remove', 'list', 'permission'],
        { service: name, operation: name, target: name },
        { args: orNull(apiArguments) },
      ),
    ),
    about:
      'only when the user wants you to use, connect or remove an outside service, or asks what it holds or may do. Null when the user only asks about one',
  },
  vaultModelAnswer87: { kind: yesOrNo, about: 'the answer to the question about a model that the prompt shows' },
  podcast117: {
    kind: orNull(
      wish(['create_series', 'create_episode', 'render', 'publish', 'unpublish', 'list', 'play'], {
        series: name,
        title: name,
        topic: words(400),
        voice: name,
        episode: name,
        script: words(4000),
      }),
    ),
    about:
      'for podcast_action. "script" holds the words of the user that the episode is to say, and is left out when you would have to write them',
  },
  voice117: {
    kind: orNull(wish(['describe', 'speak', 'transcribe'], { description: words(400), voice: name })),
    about: 'for voice_action. "description" says in English how the voice is to sound, "voice" is its name',
  },
  goal104: {
    kind: record({
      action: choice(
        'create',
        'list',
        'show',
        'read',
        'brief',
        'complete',
        'reopen',
        'delete',
        'rename',
        'update_title',
        'update_description',
        'extend',
        'log_progress',
        'add_subgoal',
      ),
      goal: words(),
      title: words(),
      force: flag,
      timeframe: words(),
      description: words(),
      period: words(),
      entry: words(),
      subgoal: words(),
    }),
    about: 'for goal_action. "goal" names a saved goal, "timeframe" is a date as YYYY-MM-DD',
  },
  tracked104: {
    kind: record({
      action: choice(
        'create',
        'list',
        'review',
        'show',
        'log',
        'complete',
        'reopen',
        'blocked',
        'reschedule',
        'delete',
      ),
      item: words(),
      force: flag,
      due: words(),
      type: words(),
      entry: words(),
    }),
    about: 'for tracked_action. "due" is a date as YYYY-MM-DD',
  },
  feed104: {
    kind: record({ action: choice('show', 'regenerate', 'brief', 'stop', 'start'), brief: words() }),
    about: 'for feed_action. "brief" is the whole new text of what the Feed is about',
  },
  schedule105: {
    kind: record({
      action: choice('create', 'list', 'show', 'change', 'done', 'watch', 'pause', 'resume', 'remove', 'run_now'),
      task: words(),
      text: words(),
      when: words(),
      watchKind: words(),
      watchTarget: words(),
      connecting: anything,
      watchService: words(),
      watchOp: words(),
      watchParams: open('{…}'),
    }),
    about:
      'for schedule_action. "task" names a saved task, "when" holds the time as the user said it. To change what it says, "text" is all of its new words',
  },
  idea105: {
    kind: record({
      action: choice('create', 'list', 'read', 'feedback', 'build', 'publish', 'unpublish', 'delete'),
      idea: words(),
      text: words(),
      feedback: words(),
    }),
    about: 'for idea_action',
  },
  note105: {
    kind: record({
      action: choice('create', 'list', 'read', 'update', 'rename', 'trash', 'move', 'copy'),
      note: words(),
      text: words(),
      where: words(),
      course: words(),
    }),
    about:
      'for note_action. To rename, "text" is the new name. "course" names the course whose notes it belongs to, if any',
  },
  meeting105: {
    kind: record({ action: choice('record', 'recap', 'follow_up', 'list'), meeting: words(), text: words() }),
    about: 'for meeting_action',
  },
  life98: {
    kind: record({ action: choice('log', 'sum', 'list', 'change', 'delete'), what: words() }),
    about: 'for log_action. "what" says in a word or two what is counted, such as "running"',
  },
  connection105: {
    kind: record({
      action: choice(
        'status',
        'list',
        'connect',
        'disconnect',
        'revoke_always',
        'reading',
        'messages',
        'plans',
        'figures',
        'journal',
      ),
      service: words(),
      recipient: words(),
      tier: choice('allow', 'ask', 'deny'),
    }),
    about:
      'for connection_action. "messages" is what others have written to the user, "plans" what is due, "figures" how their accounts do, each on all services at once; "journal" is what you have read there',
  },
  write: {
    kind: record({ service: words(), op: words(), args: open('{…}') }),
    about:
      'for connector_write: the service, the operation, and its values under their own names, such as "title", "text" or "state"',
  },
  mail: {
    kind: record({
      action: choice('search', 'send', 'reply', 'auto_reply'),
      query: words(),
      to: addresses,
      cc: addresses,
      bcc: addresses,
      subject: words(),
      body: words(),
      message: words(),
      account: words(),
      later: flag,
    }),
    about:
      'for gmail. "to", "cc" and "bcc" name people as the user does; "body" is the whole text as it is to go out, written as the user in the language of the message; "query" is what to search for; "message" holds words that find the mail to be answered; "later" is true when it is not to go out now. "auto_reply" answers one person by itself from now on, on any service: "to" is who, "body" the answer, "query" what their message has to say, if that matters',
  },
  further: {
    kind: listOf(words(300)),
    about:
      'where the message gives several orders: all but the first, each letter by letter as it stands there. Everything else here is about the first alone',
  },
  memory: {
    kind: record({ action: choice('remember', 'forget', 'recall'), what: words(400) }),
    about:
      'only when the user orders you to remember or forget something of them, or asks for what was said in an earlier chat: what it is, in their own words',
  },
  isVideo: { kind: flag, about: 'for image_gen: a video is wanted' },
}

type Checked = { [Name in keyof typeof fields]?: ValueOf<(typeof fields)[Name]['kind']> }

/** What a message asks for, as a model proposes it and the checks leave it. It permits nothing by itself. */
export interface Understanding extends Checked {
  intent: Intent
  what_user_wants: string
  requirements: Requirement[]
  /** The model holds that the description suffices to build. */
  isEnoughSpec?: boolean
  /** What services know that the message plainly asks for. */
  live?: LiveAsk[]
  /** It is to be looked into thoroughly, however long that takes. */
  research?: true
  /** The words alone gave the time of the reminder, or told that there is none: nothing is read into them again. */
  timeFromWords?: true
  /** What is left of a list: it takes the place of the old text, whatever verb the message has. */
  isWholeNote?: true
  /** What the message plainly orders about reminders, so that no model had to read it. Without a task, the latest one. */
  watchOrder?: import('#rules/asks/watch-asks').WatchAsk
  reminderOrder?: {
    wants: 'list' | 'clear' | 'remove' | 'pause' | 'resume' | 'change' | 'reword' | 'done' | 'run'
    task?: string
    when?: string
    /** Its new words. */
    text?: string
  }
  /** What a room does by itself: the name of its wish, and what was found for it. */
  own?: { wish: string; found: Readonly<Partial<Record<string, string>>> }
  /** A question about saved logins that came in a broken form: it is answered from the real list all the same. */
  vaultDowngraded74?: true
}
