import type { Source } from '#chats/messages/message-fields'
import type { Message } from '#core/records'
import { liveKinds } from '#tools/live/kinds'
import type { Fact } from '#tools/live/tell-fact'
import { searchKinds } from '#tools/search/kinds'
import type { SearchWishes } from '#tools/search/web'

/** What a tool can be given. */
export interface ToolInputs {
  /** What to look for. */
  q?: string
  url?: string
  /** The user's whole message. */
  input?: string
  city?: string
  /** The town that is meant where the city is none. */
  before?: string
  coin?: string
  title?: string
  artist?: string
  /** Of the news. */
  cat?: string
  /** How a model wants the web to be searched. */
  search?: SearchWishes
}

/** How a tool has ended: with something, with nothing, without reaching anybody, or not at all. */
export type ToolStatus = 'success' | 'empty' | 'unavailable' | 'blocked'

export interface FoundPicture {
  url: string
  title: string
  description: string
}

export interface ToolAnswer {
  text: string
  /** Where the tool knows better than its closing sentence says. */
  status?: ToolStatus
  images?: FoundPicture[]
  /** The whole of it in numbers, where it is that. */
  fact?: Fact
  /** In the order of their numbers in the text. */
  sources?: Source[]
  attempts?: number
}

/** What was looked up for a message. The answer rests on it, and names its sources. */
export interface Findings {
  /** As a model is told of it. */
  text: string
  sources: Source[]
  /** Shown with the answer. */
  steps: string[]
  /** What was said in other chats, where an answer may have told of a mail: “Ann has agreed” isn't said by the user. */
  recalled?: readonly Message[]
  /** The page that only a browser could read, as it looked there. */
  seen?: Message['browse91']
  /** The tabs in the user's own Chrome that were opened for it. */
  ownTabs?: Message['lvTask']
}

/** Whom a tool works for. */
export interface ToolRun {
  signal: AbortSignal
  chatId?: string
}

/** Said when a tool has nothing to give. No answer may rest on it, and users never see it as one. */
export interface NothingThere {
  says: string
  /** The sentence goes on after these words. */
  goesOn?: true
  status: 'empty' | 'unavailable'
}

export interface ToolKind {
  /** Missing: always. Where it isn't, a model answers by itself. */
  isThere?(): boolean
  /** Shown while it runs. */
  label: string | ((inputs: ToolInputs) => string)
  /** The first line of its section, by which others find it in the results of a turn. */
  header: string
  inputs: readonly (keyof ToolInputs)[]
  /** Its file is loaded at the first call. */
  run(inputs: ToolInputs, run: ToolRun): Promise<ToolAnswer | string>
  nothing: readonly NothingThere[]
  /** Follows what it has found. */
  footer?: string
}

/** Every tool that can run for a message, by the type of its request. A new one is a row in a file of its room. */
export const toolKinds: Readonly<Record<string, ToolKind>> = { ...searchKinds, ...liveKinds }
