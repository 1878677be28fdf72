import { pickerAgentModel131 } from '#agents/agent-model'
import { whyMissing } from '#assistant/known-models'
import { providerOf } from '#assistant/routes/config'
import { upcomingChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { openChat } from '#core/state'
import { save } from '#core/storage'
import { findId } from '#kit/page'
import { pinnedModel76, shortModel76, UNIFIED_CATALOG76 } from '#models/catalogue'
import { customDisplayName85, unifiedModelLeg76 } from '#models/custom'
import { pickedModel76, wishedModel } from '#models/picked-model'
import { OWN_SERVER } from '#rules/wire/model-legs'

/** Before the first message there is no chat yet: what is chosen then holds for the one that it begins. */
export function choosingFor(): Chat {
  return openChat() ?? upcomingChat
}

interface Choice {
  /** Null is Auto. */
  model: string | null
  /** Sorts messages instead of answering them. */
  tree?: boolean
  /** The name of the preset that this comes from. */
  preset?: string
}

let opened = { preset: '', chat: '' }

/** Whoever changes the model of a chat comes here, so that everything that shows it is right afterwards. */
export function chooseModel(chat: Chat, { model, tree = false, preset = '' }: Choice): void {
  chat.model76 = model
  if (tree || chat.tree158) chat.tree158 = tree
  opened = { preset, chat: chat.id }
  save()
  syncModelChip76()
}

export function presetOf({ id }: Chat): string {
  return opened.chat === id ? opened.preset : ''
}

export function forgetPreset(name: string): void {
  if (opened.preset === name) opened.preset = ''
}

/** Everything that shows which model answers. */
export function syncModelChip76(): void {
  const chip = findId('modelChip76')
  if (chip) {
    const chat = choosingFor()
    const { name, missing } = answererOf(chat)
    const button = chip.closest('button')!
    chip.textContent = name
    button.title = missing ? `${name} is ${missing}` : 'Choose the model that answers'
    button.classList.toggle('missing', missing !== '')
  }
  // Below a picture stands whether the model can see it.
  late.renderPreview?.()
  repaint()
}

/** What answers in a chat, in a word, and why it can't. */
export function answererOf(chat: Chat): { name: string; missing: string } {
  if (chat.tree158) return { name: 'Decision Tree', missing: '' }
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

/** As the first row of the settings has it. */
export function chatModelLine(chat: Chat): string {
  const preset = presetOf(chat)
  if (chat.tree158) return 'Decision Tree · Sorts a message instead of chatting'
  if (preset) return `Preset: ${preset}`
  const model = pickedModel76(chat)
  if (model === 'custom') return `${customDisplayName85()} · Custom model`
  return model ? modelLine(model) : 'Auto — the usual order'
}
