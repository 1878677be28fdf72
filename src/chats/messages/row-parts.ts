import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import type { IconName } from '#kit/icons'
import type { Markup } from '#kit/markup'

/**
 * A message's row is put together from what the rooms bring to it, so a new feature changes no file here. A room adds
 * its share in its `offers.ts`, or in a file that is imported there:
 *
 *   addPieces({ widget: ({ widget104 }) => widget104 && widgetCard(widget104) })
 *   addPresses({ 'data-w104-toggle': ({ value, message, chat }) => tick(chat, message, value) })
 *   addControls({ 'data-tts': { title: 'Read aloud', icon: 'speak', rows: ['assistant'], in: 'more', press: readAloud } })
 *   whenRowStands((row, message) => drawCharts(row, message))
 *
 * A press changes the record and calls `save(chat)`. Every row's markup is then made from its record, and a row whose
 * markup has changed becomes a new element; the others stay as they are. So what a row shows has to come from its pieces
 * and marks, and what lives only in an element is gone with it. A control is on the page as soon as it has been added, so
 * one whose feature is missing is never seen. Controls that stand in a piece (a button of a card) are no entries of the
 * action bar: the piece draws them, and `addPresses` says what they do.
 */
export function addPieces(pieces: Partial<Record<Place, Piece>>): void {
  Object.assign(rowPieces, pieces)
}

/** By attribute. The innermost element that carries one takes the press, and nothing around it hears of it. */
export function addPresses(presses: Record<Hook, (press: Press) => unknown>): void {
  Object.assign(rowPresses, presses)
}

export function addControls(controls: Partial<Record<ControlHook, Control>>): void {
  Object.assign(rowControls, controls)
  for (const [hook, control] of Object.entries(controls)) rowPresses[hook as ControlHook] = control.press
}

/** Classes of the row, for what is true of a message at the moment: that it's selected. */
export function addMarks(marks: Record<string, (message: Message, chat: Chat) => boolean>): void {
  Object.assign(rowMarks, marks)
}

/** For what needs the elements themselves: coloured code, charts, gestures. Runs once for each new row. */
export function whenRowStands(work: (row: HTMLElement, message: Message, chat: Chat) => unknown): void {
  rowWorks.push(work)
}

/** The places of a row, from top to bottom. */
export const places = {
  heads: ['by-itself', 'files', 'turn-head'],
  badges: [
    'pages-read',
    'commands-run',
    'memory-used',
    'page-read',
    'direct-open',
    'browser-task',
    'team',
    'cut-off',
    'stood-in',
  ],
  quote: ['quote'],
  text: ['text', 'details', 'ending'],
  cards: [
    'by-record',
    'whence',
    ...[
      'making',
      'video',
      'picture',
      'found-pictures',
      'device-picture',
      'password',
      'secret-note',
      'pdf',
      'offline-vision',
    ],
    ...['decision', 'rescue', 'file', 'link-preview', 'recording', 'archive', 'sources', 'reply-options', 'widget'],
    ...['episode', 'letter', 'stage', 'shell', 'terminal', 'chart', 'confirm', 'code', 'model-key', 'service-key'],
    ...['build-review', 'translation', 'task-ways'],
  ],
  /** Below the folded details of a message. */
  folded: ['add-back', 'task-told'],
  // Next steps come later than the rest, and move nothing that is there.
  foot: ['send-status', 'actions', 'reactions', 'next-steps'],
} as const

export type Place = (typeof places)[keyof typeof places][number]

/** These cards only go with an answer. Any other is one by itself, without a word of text. */
const besideAnswers: readonly Place[] = [
  'by-record',
  'whence',
  'offline-vision',
  'rescue',
  'link-preview',
  'reply-options',
  'stage',
  'build-review',
  'translation',
  'task-ways',
]
const answering: readonly Place[] = ['browser-task', ...places.cards.filter((place) => !besideAnswers.includes(place))]

export function carriesAnswer(message: Message, chat: Chat): boolean {
  return answering.some((place) => {
    const piece = guard('Looking for an answer in a piece', () => rowPieces[place]?.(message, chat), null)
    return Array.isArray(piece) ? piece.length > 0 : Boolean(piece)
  })
}

/** What the message shows at that place; nothing leaves the place out. The text is escaped by `html`. */
export type Piece = (message: Message, chat: Chat) => Markup | readonly Markup[] | '' | 0 | false | null | undefined

/** The controls of a row, in the order of the action bar and of the More menu. */
export const controlHooks = [
  ...['data-copy', 'data-more-reply105', 'data-more-sources105', 'data-fork129', 'data-open-react105'],
  ...[
    'data-unstrike',
    'data-edit',
    'data-del63',
    'data-verprev',
    'data-vernext',
    'data-answer-prev71',
    'data-answer-next71',
  ],
  ...['data-share', 'data-share-whatsapp', 'data-up', 'data-down', 'data-tts', 'data-translate', 'data-regen'],
  ...['data-regen-model', 'data-revert131', 'data-review132', 'data-quote', 'data-aside', 'data-partdel132'],
  ...['data-more-report68', 'data-more-export68', 'data-more'],
] as const

export type Hook = `data-${string}`
export type ControlHook = (typeof controlHooks)[number]

export interface Control {
  title: string | ((message: Message) => string)
  icon: IconName
  /** Stands beside the icon, and keeps the bar in view also on older messages. */
  words?: (message: Message) => string | false
  /** Every row when absent. */
  rows?: Message['role'][]
  when?: (message: Message, chat: Chat) => unknown
  /**
   * "bar" is in view. "more" stands in the bar unseen, where the More menu of an answer finds and presses it.
   * "menu" is a row of that menu alone.
   */
  in: 'bar' | 'more' | 'menu'
  /** For a control that can be on: a vote. */
  isOn?: (message: Message, chat: Chat) => boolean
  /** Stands before the button: the counter of a pager. */
  before?: (message: Message) => Markup
  press: (press: Press) => unknown
}

export interface Press {
  /** What the attribute holds. */
  value: string
  element: HTMLElement
  row: HTMLElement
  message: Message
  /** The chat that was open when the row was built. */
  chat: Chat
  /** The height at which the row itself was pressed, and none of its buttons. */
  pressedAt?: number
}

// Read by the message list and its rows.
export const rowPieces: Partial<Record<Place, Piece>> = {}
export const rowControls: Partial<Record<ControlHook, Control>> = {}
export const rowPresses: Record<Hook, (press: Press) => unknown> = {}
export const rowMarks: Record<string, (message: Message, chat: Chat) => boolean> = {}
export const rowWorks: ((row: HTMLElement, message: Message, chat: Chat) => unknown)[] = []

/** Does what a button of the row does, also where that isn't in view. */
export const pressControl = (hook: ControlHook, press: Omit<Press, 'value' | 'element'>): unknown =>
  rowControls[hook]?.press({ value: '', element: press.row, ...press })
