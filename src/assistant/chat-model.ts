import { pickerAgentModel131 } from '#agents/agent-model'
import { askForModels, knownModels, whyMissing } from '#assistant/known-models'
import { providerOf } from '#assistant/provider-settings'
import { upcomingChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { notify20 } from '#kit/notices'
import { findId, setText } from '#kit/page'
import { pinnedModel76, shortModel76, UNIFIED_CATALOG76 } from '#models/catalogue'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { customDisplayName85 } from '#models/own-endpoint-settings'
import { pickedModel76, wishedModel } from '#models/picked-model'
import { appNames } from '#rules/app-names'
import { OWN_SERVER } from '#rules/wire/models-by-service'

/** Before the first message there is no chat yet: what is chosen then holds for the one that it begins. */
export function choosingFor(): Chat {
  return openChat() ?? upcomingChat
}

interface Choice {
  /** Null is Auto. */
  model: string | null
  /** Sorts messages instead of answering them, or no longer. */
  tree?: boolean
  /** The name of the preset that this comes from. */
  preset?: string
  /** Anybody can make one, and it is for this chat alone: what the user has chosen for all of them stays. */
  isByLink?: true
}

let opened = { preset: '', chat: '' }

/** Whoever changes the model of a chat comes here. */
export function chooseModel(chat: Chat, { model, tree, preset = '', isByLink }: Choice): void {
  // Otherwise the one for all chats would go on answering, under the name of what was chosen.
  if (tree === undefined && !isByLink && pinnedModel76()) {
    state.singleModel76 = false
    notify20('done', 'Each chat has its own model again.')
  }
  chat.model76 = model
  if (tree || chat.tree158) chat.tree158 = tree === true
  opened = { preset, chat: chat.id }
  save()
}

/** Nothing while the model for all chats answers in its place. */
export function presetOf({ id }: Chat): string {
  return opened.chat === id && !pinnedModel76() ? opened.preset : ''
}

export function forgetPreset(name: string): void {
  if (opened.preset === name) opened.preset = ''
}

/** Beside the composer stands which model answers. */
export function syncModelChip76(): void {
  const chip = findId('modelChip76')
  if (!chip) return
  const { name, missing } = answererOf(choosingFor())
  const button = chip.closest('button')!
  setText(chip.id, name)
  button.title = missing ? `${name} is ${missing}` : 'Choose the model that answers'
  button.classList.toggle('missing', missing !== '')
}

/** What answers in a chat, in a word, and why it can't. */
export function answererOf(chat: Chat): { name: string; missing: string } {
  if (chat.tree158) return { name: appNames.sorter, missing: '' }
  const model = wantedModel(chat)
  if (!model) return { name: 'Auto', missing: '' }
  return { name: presetOf(chat) || shortName(model), missing: whyMissing(model) }
}

/** The one for all chats, the chat's own, its agent's, or that of its team. */
export function wantedModel(chat: Chat): string {
  return pinnedModel76() || chat.model76 || pickerAgentModel131(chat) || wishedModel(chat)
}

export function shortName(model: string): string {
  return model === 'custom' ? customDisplayName85() : shortModel76(model)
}

/** A model with the service that it comes from. */
export function modelLine(model: string): string {
  const leg = unifiedModelLeg76(model)
  return [shortName(model), providerOf(model) || (leg && legName(leg))].filter(Boolean).join(' · ')
}

export function legName(leg: string): string {
  if (leg === OWN_SERVER) return 'Your server'
  return UNIFIED_CATALOG76.find((one) => one.leg === leg)?.label ?? leg
}

/** By its name, also where the app has chosen it. */
export async function answeringNow(chat: Chat): Promise<string> {
  const usual = () => knownModels().usual || knownModels().names[0]
  const line = chatModelLine(chat)
  if (line !== auto) return line
  if (!usual()) await askForModels(() => {})
  return usual() ? `${usual()}, as nobody has chosen another` : line
}

/** As the first row of the settings has it. */
export function chatModelLine(chat: Chat): string {
  const preset = presetOf(chat)
  if (chat.tree158) return `${appNames.sorter} · Says what a message is, instead of answering it`
  if (preset) return `Preset: ${preset}`
  const model = pinnedModel76() || pickedModel76(chat)
  if (model === 'custom') return `${customDisplayName85()} · Custom model`
  return model ? modelLine(model) : auto
}
const auto = 'Auto — the usual order'
