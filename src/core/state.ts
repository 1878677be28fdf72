import { count, flag, isRecord, listWhere, map, oneOf, type Reader, rowsLike, shape, text } from '#core/readers'
import type * as records from '#core/records'
import {
  readChannels,
  readChats,
  readConnectors,
  readFactSources,
  readFeed,
  readRuns,
  readTextSize,
} from '#core/stored-forms'
import { type DeviceData, normDeviceData150 } from '#rules/records/device-data'
import { type Devices, normDevices150 } from '#rules/records/devices'
import { normPerms105 } from '#rules/records/item-rules'
import {
  emptyCourse,
  emptyFeed,
  emptyGoal,
  emptyIdea,
  emptyMeeting,
  emptyNote,
  emptyTracked,
} from '#rules/records/life-records'
import { normApproval105, normRun105, normWatch105, readRecords } from '#rules/records/status-records'
import { type ProvidersConfig, validateProvidersConfig20 } from '#rules/wire/provider-routes'

type ListOf<T> = records.ListOf<T>

/** Everything that is saved. Whoever changes it calls `save()`, then repaints the screen that shows it. */
export interface State {
  chats: Record<string, records.Chat>
  currentChatId: string | null
  longTerm: records.LongTerm
  /** Plain sentences of 8 to 200 characters, at most 60. */
  facts: string[]
  factMeta72: Record<string, records.FactSource>
  formerFacts85: records.FormerFact[]
  pendingFacts87: records.PendingFact[]
  notes74: records.Note[]
  studyShelf91: { courses: records.Course[]; activeId: string }
  goals104: ListOf<records.Goal>
  tracked104: ListOf<records.TrackedItem>
  feed104: records.Feed
  widgets104: { states: Record<string, records.WidgetState> }
  nav105: records.NavStore
  library105: records.LibraryPreferences
  ideas105: ListOf<records.Idea>
  meetings105: ListOf<records.Meeting>
  approvals105: ListOf<records.Approval>
  autoReplyRules127: records.AutoReplyRule[]
  runs105: ListOf<records.TaskRun>
  watches105: ListOf<records.Watch>
  perms105: records.ItemRules
  hooks147: { list: records.Hook[]; logs: unknown[] }
  projects: Record<string, records.Project>
  devices150: Devices
  deviceData150: DeviceData
  channels76: Record<records.ChannelId, records.Channel>
  jobShelf20: records.FinishedBuild[]
  providersConfig20: ProvidersConfig | null
  personas20: records.Persona[]
  activePersona20: string
  tone20: 'balanced' | 'concise' | 'warm'
  singleModel76: boolean
  preferredModel76: string
  genPrompt139: { imagePrompt: string; videoPrompt: string }
  genActive139: records.GenerationChoice
  genSettings134: { byModel: Record<string, unknown> }
  genMedia135: { image: records.RoleMedia[]; video: records.RoleMedia[] }
  genRuns136: ListOf<records.GenerationRun>
  updatesEnabled131: boolean
  pushEnabled153: boolean
  /** "auto", "worker" (the relay alone) or the address of one node. */
  nodeOverride129: string
  teamAgents129: records.TeamAgent[]
  customEndpoint85: string
  customModelName85: string
  customKeySaved85: boolean
  customKeySavedAt85: number
  vaultModels87: records.VaultModel[]
  vaultApiServices88: records.VaultApiService[]
  onboarded20: boolean
  r6PermRules20: records.PermissionRule[]
  r6Agents20: records.Agent[]
  r6SubagentJobs20: records.SubagentJob[]
  r6OutboxRows20: records.OutboxRow[]
  voice76: string
  textSize76: number
  layout76: 'auto' | 'desktop' | 'mobile'
  connectors76: Record<string, records.Connector>
  signedOut76: boolean
  assistantName76: string
  displayName176: string
  translationLanguage76: string
  translationGlossary76: { source: string; translated: string }[]
  speechLanguage117: string
  transcribeChunk117: 15 | 30 | 60
  transcribeRoute117: 'auto' | 'local' | 'groq' | 'gemini'
  speakDeliveries117: boolean
  podcastCatalog117: { series: records.PodcastSeries[] }
  myChromeExtId19: string
  browserProfile77: string
  browserProfiles107: string[]
  /** The saved part of the browser and connection status, which the browser room gives and takes. */
  agentStatus: unknown
}

export interface Field<T> {
  /** Its name in the saved text, where that is another one. */
  stored?: string
  first: () => T
  /** The value of a stored one; undefined leaves the first value. */
  read: Reader<T>
  write?(value: T): unknown
  /** A reset in memory puts the first value back. */
  reset?: true
}

const emptyList = () => ({ list: [] })
const emptyText: Field<string> = { first: () => '', read: text }
const off: Field<boolean> = { first: () => false, read: flag }
const rows: Field<never[]> = { first: () => [], read: listWhere<never>(isRecord) }
const sentences: Field<never[]> = {
  first: () => [],
  read: listWhere<never>((row) => isRecord(row) && typeof row.t === 'string'),
}
/** Earlier versions only hid what was to be forgotten. */
const former: Field<never[]> = {
  first: () => [],
  read: listWhere<never>((row) => isRecord(row) && typeof row.t === 'string' && !row.forgotten),
}
const words: Field<string[]> = { first: () => [], read: listWhere<string>((word) => typeof word === 'string') }

/** One row a field: its order is the order of writing, and `save`, `load` and the reset have no list of their own. */
export const fields: { [Name in keyof State]: Field<State[Name]> } = {
  chats: { first: () => ({}), read: readChats, reset: true },
  currentChatId: { first: () => null, read: text, reset: true },
  longTerm: { ...record({ identity: '', preferences: '', relationships: '', notes: '' }), reset: true },
  facts: { ...words, reset: true },
  factMeta72: { first: () => readFactSources({}), read: readFactSources, reset: true },
  formerFacts85: { ...former, reset: true },
  pendingFacts87: { ...sentences, reset: true },
  notes74: { first: () => [], read: rowsLike(emptyNote) },
  studyShelf91: listed({ courses: [], activeId: '' }, 'courses', emptyCourse),
  goals104: listed(emptyList(), 'list', emptyGoal, 'entries', 'briefings', 'files'),
  tracked104: listed(emptyList(), 'list', emptyTracked, 'entries'),
  feed104: { first: emptyFeed, read: readFeed },
  widgets104: record({ states: {} }),
  nav105: record({}),
  library105: record({}),
  ideas105: listed(emptyList(), 'list', emptyIdea),
  meetings105: listed(emptyList(), 'list', emptyMeeting),
  approvals105: { first: emptyList, read: (value) => readRecords(value, normApproval105, Date.now()) },
  autoReplyRules127: rows,
  runs105: { first: emptyList, read: (value) => readRecords(value, normRun105, Date.now()) },
  watches105: { first: emptyList, read: (value) => readRecords(value, normWatch105, Date.now()) },
  perms105: { first: () => normPerms105(null, 0), read: (value) => normPerms105(value, Date.now()) },
  hooks147: record({ list: [], logs: [] }, 'list'),
  projects: { first: () => ({}), read: map, reset: true },
  devices150: { first: () => normDevices150(null, 0), read: (value) => normDevices150(value, Date.now()) },
  deviceData150: { first: () => normDeviceData150(null), read: normDeviceData150 },
  channels76: { first: () => readChannels({}), read: readChannels, reset: true },
  jobShelf20: { ...rows, reset: true },
  providersConfig20: {
    stored: 'providers',
    first: () => null,
    read: validateProvidersConfig20,
    write: validateProvidersConfig20,
    reset: true,
  },
  personas20: {
    stored: 'personas',
    first: () => [{ id: 'default', name: 'Default', instruction: '' }],
    read: (value) => (Array.isArray(value) && value.length > 0 ? rows.read(value) : undefined),
    reset: true,
  },
  activePersona20: { stored: 'activePersona', first: () => 'default', read: text, reset: true },
  tone20: { stored: 'tone', ...choice('balanced', 'concise', 'warm'), reset: true },
  singleModel76: { ...off, reset: true },
  preferredModel76: { ...emptyText, reset: true },
  genPrompt139: record({ imagePrompt: '', videoPrompt: '' }),
  genActive139: record({ imageModel: 'flux', videoModel: '', surface: 'image', batch: 1 }),
  genSettings134: record({ byModel: {} }),
  genMedia135: record({ image: [], video: [] }, 'image', 'video'),
  genRuns136: { first: emptyList, read: (value) => readRuns(value, Date.now()) },
  updatesEnabled131: { first: () => true, read: flag },
  pushEnabled153: off,
  nodeOverride129: { first: () => 'auto', read: text },
  teamAgents129: rows,
  customEndpoint85: emptyText,
  customModelName85: emptyText,
  customKeySaved85: off,
  customKeySavedAt85: { first: () => 0, read: count },
  vaultModels87: rows,
  vaultApiServices88: rows,
  onboarded20: { stored: 'onboarded', ...off },
  r6PermRules20: { stored: 'r6PermRules', ...rows, reset: true },
  r6Agents20: { stored: 'r6Agents', ...rows, reset: true },
  r6SubagentJobs20: { stored: 'r6SubagentJobs', ...rows, reset: true },
  r6OutboxRows20: { stored: 'r6Outbox', ...rows, write: (rows) => rows.slice(-100), reset: true },
  voice76: { first: () => 'vexo', read: text, reset: true },
  textSize76: { first: () => 45, read: readTextSize, reset: true },
  layout76: choice('auto', 'desktop', 'mobile'),
  connectors76: { first: () => ({}), read: readConnectors, reset: true },
  signedOut76: off,
  assistantName76: emptyText,
  displayName176: emptyText,
  translationLanguage76: emptyText,
  translationGlossary76: rows,
  speechLanguage117: emptyText,
  transcribeChunk117: { first: () => 30, read: oneOf(15, 30, 60) },
  transcribeRoute117: choice('auto', 'local', 'groq', 'gemini'),
  speakDeliveries117: off,
  podcastCatalog117: record({ series: [] }, 'series'),
  myChromeExtId19: { ...emptyText, reset: true },
  browserProfile77: { first: () => 'shared', read: text },
  browserProfiles107: { ...words, first: () => ['shared'] },
  agentStatus: { first: () => null, read: (value) => (isRecord(value) ? value : undefined) },
}

export const fieldNames = Object.keys(fields) as (keyof State)[]

export const state: State = firstState()

/** What lasts as long as the page and is never saved. */
export const session: Session = {
  isTemporary: false,
  resetting76: false,
  appMode: 'chat',
}

export interface Session {
  /** The open chat is a temporary one: nothing in it is saved or learnt. */
  isTemporary: boolean
  /** A reset or an import is under way: nothing is written until the page loads again. */
  resetting76: boolean
  appMode: 'chat' | 'work'
}

export function firstState(): State {
  return Object.fromEntries(fieldNames.map((name) => [name, fields[name].first()])) as unknown as State
}

/** The part of a reset that happens in memory. */
export function resetState(): void {
  for (const name of fieldNames) if (fields[name].reset) put(state, name, fields[name].first())
}

export function put(target: State, name: keyof State, value: unknown): void {
  ;(target as unknown as Record<string, unknown>)[name] = value
}

export function openChat(): records.Chat | null {
  return state.currentChatId === null ? null : (state.chats[state.currentChatId] ?? null)
}

/** What the records in its lists hold is for the room to check to which they belong. */
function record<T extends object>(first: T, ...lists: (keyof T & string)[]): Field<T> {
  const fresh = () => structuredClone(first)
  return { first: fresh, read: shape(fresh, lists) }
}

/** A record whose list holds records of one form. */
function listed<T extends object, Row extends object>(
  first: T,
  list: keyof T & string,
  emptyRow: () => Row,
  ...lists: (keyof Row & string)[]
): Field<T> {
  const whole = record(first, list)
  const rows = rowsLike(emptyRow, lists)
  return {
    ...whole,
    read(value) {
      const found = whole.read(value)
      return found && { ...found, [list]: rows(found[list]) }
    },
  }
}

function choice<const T extends string>(first: T, ...others: T[]): Field<T> {
  return { first: () => first, read: oneOf(first, ...others) }
}
