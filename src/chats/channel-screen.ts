/*
 * Fills and saves the screen on which the user customizes Work or Personal, and starts new chats
 * in either. `shown` holds the space that is on the screen: `fill` sets it, while `keep` and
 * `newChatHere` act on it. What is typed lives in the fields alone until `keep` runs, so filling
 * the screen again, for the same space or the other, discards it.
 */
import { createChat, switchChat } from '#chats/chat'
import { channelName } from '#chats/projects'
import { late } from '#core/late'
import type { ChannelId } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId, onPress } from '#kit/page'
import { cut } from '#rules/text'

declare module '#core/records' {
  interface Channel {
    /** They come with a team's file, and stay paused until the user starts them. */
    routines?: { name: string; paused?: boolean }[]
  }
}

/**
 * Both limits are applied in `keep`; the code here doesn't stop anyone from typing more.
 */
const longestInstructions = 2000
const mostMembers = 20

/** By the name of its chip. "Custom" leaves the field to the user. */
const styles: Record<string, string> = {
  Custom: '',
  Concise: 'Keep answers short and to the point.',
  Formal: 'Answer in a formal, professional tone.',
  Socratic: 'Answer by asking questions that lead me to the answer.',
}

let shown: ChannelId = 'personal'

export function wireChannelScreen(): void {
  // Presses are heard on the container, so the chips that `paintStyles` paints anew need no
  // listeners of their own.
  onPress(byId('custom'), { 'data-channel': fill, 'data-style': chooseStyle })
  byId('chanSave76').addEventListener('click', keep)
  byId('chanNewChat76').addEventListener('click', newChatHere)
}

/** What Vexora is told in all chats of Work or of Personal, and whom the space is for. */
export function openChannelSheet76(id: string): void {
  fill(id)
  late.openSettings76?.()
  late.openSettingsScreen76?.('custom')
}

function fill(id: string): void {
  // Any id other than "work" counts as Personal.
  shown = id === 'work' ? 'work' : 'personal'
  const { instructions, members, routines = [] } = state.channels76[shown]
  byId('customTitle76').textContent = `Customize ${channelName(shown)}`
  byId('spaceName').textContent = channelName(shown)
  byId('segWork').setAttribute('aria-pressed', String(shown === 'work'))
  byId('segPersonal').setAttribute('aria-pressed', String(shown === 'personal'))
  byId<HTMLTextAreaElement>('chanInstr76').value = instructions
  byId<HTMLInputElement>('chanMembers76').value = members.join(', ')
  const rows = routines.map(({ name, paused }) => html`<p>${name}${paused && ' · paused'}</p>`)
  paint(byId('chanRoutines76'), rows.length > 0 ? rows : html`<p>No routines yet — add one from a chat.</p>`)
  // Which style was chosen isn't stored. It is found again by comparing the text, so changing one
  // character of a preset makes it "Custom" the next time.
  paintStyles(Object.keys(styles).find((name) => name !== 'Custom' && styles[name] === instructions) ?? 'Custom')
}

function paintStyles(chosen: string): void {
  paint(
    byId('chanChips76'),
    Object.keys(styles).map(
      (name) =>
        html`<button type="button" class="chip" data-style="${name}" aria-pressed="${String(name === chosen)}">${name}</button>`,
    ),
  )
}

function chooseStyle(name: string): void {
  if (styles[name]) byId<HTMLTextAreaElement>('chanInstr76').value = styles[name]
  paintStyles(name)
  // Painting has replaced the chip that was pressed, and the focus went with it. Its successor
  // takes the focus, so that the keyboard goes on from there.
  byId('chanChips76').querySelector<HTMLElement>('[aria-pressed="true"]')?.focus()
}

function keep(): void {
  // "Ann, , Bo" gives Ann and Bo. Empty names go before the cut to twenty and don't use up places;
  // duplicates stay.
  const members = byId<HTMLInputElement>('chanMembers76').value.split(',')
  // Assigning into the record keeps its other fields, such as `routines`.
  Object.assign(state.channels76[shown], {
    instructions: cut(byId<HTMLTextAreaElement>('chanInstr76').value, longestInstructions),
    members: members
      .map((name) => name.trim())
      .filter(Boolean)
      .slice(0, mostMembers),
  })
  // The screen closes either way, but "Saved" is said only if the change was stored.
  const saved = save()
  late.closeSettingsScreen76?.('custom')
  if (saved) notify20('done', 'Saved')
}

function newChatHere(): void {
  const chat = state.chats[createChat('New Chat')]!
  // Set before `save`, so that the chat is stored with its space and outside any project.
  Object.assign(chat, { channel76: shown, projectId: null })
  save()
  late.closeSettings76?.()
  switchChat(chat.id)
}
