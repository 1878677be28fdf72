import { chatTools, type ToolReport } from '#chats/chat-tools'
import type { Source } from '#chats/messages/message-fields'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { state } from '#core/state'
import type { ToolDeclaration } from '#models/types'
import type { Reach } from '#rules/safety/reach'
import { createToolRegistry } from '#rules/tool-declarations'
import type { Fact } from '#tools/live/tell-fact'
import type { FoundPicture } from '#tools/look-ups'
import { commandTools } from '#tools/native/commands'
import { lookUpTools } from '#tools/native/look-ups'
import { recordTools } from '#tools/native/records'
import { roomTools } from '#tools/native/rooms'

interface Parameter {
  type: string
  description: string
  items?: { type: string }
}

/** A tool that a model calls by itself. */
export interface NativeTool {
  description: string
  parameters: Readonly<Record<string, Parameter>>
  /** Without these arguments it does not run. */
  required: readonly string[]
  /** Shown while it runs. */
  label?: string
  /** Each tool costs tokens, so it is offered only where there is something that it could do. */
  isThere?(): boolean
  /** Loads what its description takes. It's awaited before the tool is offered. */
  prepare?(): Promise<unknown>
  /** For a model without declarations: how the tool is called, where the question may want it. */
  inWords?(question: string, before: Message | undefined): string
  run(given: Record<string, unknown>, run: ToolCallRun): ToolOutcome | Promise<ToolOutcome>
}

/** For whom it runs. */
export interface ToolCallRun {
  chatId: string
  controller: AbortController
  /** The user's message, for which the passages of a page are chosen. */
  question: string
  /** So many sources have their numbers already. */
  sourceCount: number
  /** Whether a page may be read there: an address that the model has made up can carry words away. */
  mayRead(url: string): boolean
  /** The way to a page that isn't read before the user has said so: a button with its address. */
  offerToRead(url: string): Partial<Message>
  maySearch(words: string): boolean
  /** Where a command may go. Undefined: anywhere. */
  reachFor(command: string): Reach | undefined
  /** Why this turn asks nothing of the web, as the model is told it. */
  noWeb?: string
  /** The user doesn't want any run, or not yet. */
  noCommands?: boolean
  /** It was begun by the clock, and nobody may be there. */
  isScheduled: boolean
}

/** What somebody has written to the user, or put into their calendar. */
export interface Sent {
  from: string
  text: string
  /** Whoever has invited the user may change it at any time, also once they have said yes. */
  isInvitation?: true
  /** It is no event, but a task in a list that the user shares with them. For the rest it is like an invitation. */
  isTask?: true
  /** It was written below a task, which may be the user's own. */
  isComment?: true
  /** When the event begins to which it invites. */
  begins?: number
  /** What nobody may see who opens it. */
  unseen?: string
  /** It bears the user's own address, and they haven't sent it. */
  isForged?: true
}

export interface ToolOutcome extends ToolReport {
  /** What tools have found, with their headers, so that the reply can be held against it. */
  results?: string
  sources?: Source[]
  pictures?: FoundPicture[]
  facts?: Fact[]
  /** What the answer carries from then on, such as a command with its output. */
  shows?: Partial<Message>
  writtenBy?: readonly Sent[]
}

const hasOtherChats = () => Object.keys(state.chats).length > 1

const aboutChats = Object.fromEntries(
  Object.entries(chatTools).map(([name, { run, ...tool }]): [string, NativeTool] => [
    name,
    { ...tool, isThere: hasOtherChats, run: (given, { chatId }) => run(given, chatId) },
  ]),
)

export function nativeTools(): Readonly<Record<string, NativeTool>> {
  return { ...commandTools, ...lookUpTools, ...aboutChats, ...recordTools, ...roomTools }
}

function declared([name, { description, parameters, required }]: [string, NativeTool]): ToolDeclaration {
  const schema = { type: 'object', properties: parameters, required }
  return { type: 'function', function: { name, description, parameters: schema } }
}

const there = () => Object.values(nativeTools()).filter(({ isThere }) => isThere?.() ?? true)

/** Before `offeredTools` and `furtherWords`. What can't be loaded is left out. */
export async function prepareTools(): Promise<void> {
  const preparing = there().map(({ prepare }) => guard('Loading a tool', async () => prepare?.(), undefined))
  await Promise.all(preparing)
}

/** Of tools that only some questions want. `before` is the latest answer, from which a short one goes on. */
export function furtherWords(question: string, before: Message | undefined): string {
  const words = there().map(({ inWords }) => inWords?.(question, before))
  return words.filter(Boolean).join('\n')
}

/** What a model is offered now. A declaration that no server would take is left out, and costs the others nothing. */
export function offeredTools(): ToolDeclaration[] {
  const registry = createToolRegistry<ToolDeclaration>()
  const there = Object.entries(nativeTools()).filter(([, { isThere }]) => isThere?.() ?? true)
  for (const tool of there) registry.register(declared(tool))
  const dropped = registry.records().filter(({ ok }) => !ok)
  if (dropped.length > 0)
    console.warn(`[vexora72] tool declarations dropped by contract validation: ${JSON.stringify(dropped)}`)
  return registry.valid()
}

/** Stands with the question, for models that get no declarations. The app knows these blocks in any reply. */
export const inWords =
  'If you cannot answer without looking it up, reply with one block and nothing else: ```search\nwhat to search for\n``` or ```fetch\nthe https address of a page\n```. What you know, answer at once.'
