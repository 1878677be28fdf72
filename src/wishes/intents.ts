import { isRecord } from '#core/readers'
import type { LiveAsk } from '#rules/asks/live-asks'
import type { Requirement } from '#rules/builds/requirements'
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

/** Everything that a message can ask for. A model, the checks and the dispatcher share these names. */
export const INTENT20 = [
  'describe_first',
  'describe_write',
  'build_request',
  'confirm_spec',
  'approve_plan',
  'build_authorization',
  'terminal_approval',
  'cancel_build',
  'update_app',
  'edit_project',
  'stop_project',
  'open_browser',
  'image_gen',
  'terminal_command',
  'vault_query',
  'question',
  'chat',
  'general_task',
  'show_plan',
  'clarify',
  'undo',
  'schedule_reminder',
  'browser_lifecycle',
  'url_read',
  'datetime',
  'carbon_image',
  'office_file',
  'file_work',
  'qr_code',
  'password_gen',
  'photo_edit',
  'dance',
  'amend_answer',
  'file_edit',
  'offline_vision',
  'gmail',
  'rename_assistant',
  'goal_action',
  'tracked_action',
  'feed_action',
  'schedule_action',
  'idea_action',
  'note_action',
  'meeting_action',
  'log_action',
  'connection_action',
  'connector_write',
  'podcast_action',
  'voice_action',
] as const

export type Intent = (typeof INTENT20)[number]

/** Each of them answers a question or a wait, so only the user can mean it. */
export const approvals: readonly Intent[] = ['confirm_spec', 'approve_plan', 'build_authorization', 'terminal_approval']

const name = words(120)
const yesOrNo = orNull(choice('yes', 'no'))

/** The tools take these as they are, so each has a value. */
export const toolArguments = values({
  kind: choice('carbon', 'qr', 'password', 'photo_edit'),
  code: start(20_000),
  content: start(2000),
  length: usually(whole(1, 4096), 16),
  count: usually(whole(1, 10), 1),
  lowercase: usually(flag, true),
  uppercase: usually(flag, true),
  numbers: usually(flag, true),
  symbols: usually(flag, true),
})

const vaultOperation = choice('LIST', 'CHECK_ACCOUNT', 'CHECK_HOST', 'AUDIT', 'STRENGTH')

export function isVaultOperation(value: unknown): boolean {
  return vaultOperation(value) !== undefined
}

/** It is answered as a whole or not at all: half of it would ask something else. */
export function validateVaultIntent20(query: unknown): query is VaultQuestion {
  if (!isRecord(query) || !isVaultOperation(query.operation) || typeof query.asks_for_secret !== 'boolean') return false
  const { host = null } = query
  return host === null || (typeof host === 'string' && host.length <= 253 && !/[\s/\\]/.test(host))
}

const vaultQuestion: Kind<VaultQuestion> = (value) => (validateVaultIntent20(value) ? value : undefined)

const addresses: Kind<string | string[]> = (value) => words()(value) ?? listOf(words())(value)

/**
 * What an understanding carries beside its intent, its want and its requirements. Types and checks are made from these
 * rows. What a model orders it needn't know: that is told by the table of wishes.
 */
export const fields = {
  missing: listOf(words()),
  conflicts: listOf(anything),
  continues_pending_ask: flag,
  url: words(),
  browser: record({
    url: words(),
    urls: listOf(words()),
    instruction: words(),
    choice: choice('mychrome', 'cloud'),
    productCheck: flag,
    renameJobId: words(),
    renameTitle: words(),
  }),
  lifecycle: record({
    action: choice('open', 'stop', 'close', 'switch', 'minimize'),
    url: words(),
    urls: listOf(words()),
    instruction: words(),
    browserChoice: choice('mychrome', 'cloud'),
  }),
  search: record({ query: words() }),
  datetime: record({ which: choice('now', 'today', 'tomorrow', 'yesterday') }),
  schedule: record({
    kind: words(),
    text: words(),
    args: open,
  }),
  terminal: record({
    command: words(),
    source: like(/\S/),
  }),
  rename: record({ name: words() }),
  code: words(),
  askAnswer: words(),
  askChoice: orNull(words()),
  device150: record({ target: words() }),
  refers_to_prior_image: flag,
  study91: orNull(values({ course: name })),
  tool: usually(orNull(toolArguments), null),
  office: orNull(choice('word', 'slides', 'sheet', 'pdf')),
  isAsItStands: flag,
  fileWork: record({ way: choice('join', 'shrink', 'bundle'), size: words(40), files: words(400) }),
  picture: words(4000),
  vault_query: vaultQuestion,
  modelAsk87: orNull(wish(['use', 'remove'], { model: name, service: name })),
  apiAsk88: orNull(wish(['connect', 'remove', 'list'], { service: name })),
  vaultModelAnswer87: yesOrNo,
  podcast117: orNull(
    wish(['create_series', 'create_episode', 'render', 'publish', 'unpublish', 'delete', 'list', 'play'], {
      series: name,
      title: name,
      topic: words(400),
      voice: name,
      episode: name,
      script: words(4000),
    }),
  ),
  voice117: orNull(wish(['describe', 'speak', 'transcribe'], { description: words(400), voice: name })),
  goal104: record({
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
  tracked104: record({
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
      'rename',
    ),
    item: words(),
    title: words(),
    force: flag,
    due: words(),
    type: words(),
    entry: words(),
  }),
  feed104: record({ action: choice('show', 'regenerate', 'brief', 'stop', 'start'), brief: words() }),
  schedule105: record({ action: choice('watch'), watchTarget: words() }),
  idea105: record({
    action: choice('create', 'list', 'read', 'rename', 'update', 'feedback', 'build', 'publish', 'unpublish', 'delete'),
    idea: words(),
    text: words(),
    feedback: words(),
  }),
  note105: record({
    action: choice('create', 'list', 'read', 'update', 'rename', 'trash', 'move', 'copy'),
    note: words(),
    text: words(),
    where: words(),
    course: words(),
  }),
  meeting105: record({
    action: choice('record', 'recap', 'follow_up', 'list', 'delete'),
    meeting: words(),
    text: words(),
  }),
  life98: record({ action: choice('log', 'sum', 'list', 'change', 'delete'), what: words(), text: words() }),
  connection105: record({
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
  write: record({ service: words(), op: words(), args: open }),
  mail: record({
    action: choice('search', 'send', 'reply', 'auto_reply'),
    query: words(),
    to: addresses,
    cc: addresses,
    bcc: addresses,
    subject: words(),
    body: words(),
    message: words(),
    account: words(),
    service: words(),
    later: flag,
  }),
  question: words(),
  memory: record({ action: choice('remember', 'forget', 'recall'), what: words(400), former: words(400) }),
  isVideo: flag,
}

type Checked = { [Name in keyof typeof fields]?: ValueOf<(typeof fields)[Name]> }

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
  /** A capable model has ordered it, which had read nobody but the user: what it has written down is kept as it stands. */
  isExact?: true
  /** What is left of a list: it takes the place of the old text, whatever verb the message has. */
  isWholeNote?: true
  /** A line of a note, and what is told of it now. How it reads then is only guessed in the text of the order. */
  lineToWrite?: { there: string; told: string }
  /** What the message plainly orders about reminders, so that no model had to read it. Without a task, the latest one. */
  watchOrder?: import('#rules/asks/watch-asks').WatchAsk
  reminderOrder?: {
    /** Of all, `task` tells which: "my routines". */
    wants:
      | 'clear'
      | 'pauseAll'
      | 'resumeAll'
      | 'list'
      | 'code'
      | 'remove'
      | 'pause'
      | 'resume'
      | 'change'
      | 'reword'
      | 'done'
      | 'run'
      | 'skip'
    task?: string
    when?: string
    /** Its new words. */
    text?: string
    /** Who has told the new time, for a reminder that was moved by a mail. It stands behind its words. */
    place?: string
    /** By how many minutes in all, where "no, by three" puts the last shift right. */
    putOffBy?: number
    /** Its new time is for one time of what comes again and again. */
    isOneTime?: true
    /** Of a thing that comes at several hours, this one alone is meant. */
    isOneHour?: boolean
    /** What came in the same minute, and is put off with it. */
    along?: readonly string[]
  }
  /** The user knows that the page may confirm or end something by being opened, and wants it read. */
  mayAct?: true
  /** What a room does by itself: the name of its wish, and what was found for it. */
  own?: { wish: string; found: Readonly<Partial<Record<string, string>>> }
  /** A question about saved logins that came in a broken form: it is answered from the real list all the same. */
  vaultDowngraded74?: true
}
