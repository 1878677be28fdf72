import { createBeside, switchChat } from '#chats/chat'
import { countInSpace, spaceName } from '#chats/lists/projects'
import { late } from '#core/late'
import type { ChannelId } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId, findId } from '#kit/page'
import { cut } from '#rules/text'

declare module '#core/records' {
  interface Channel {
    /** They come with a team's file, and stay paused until the user starts them. */
    routines?: { name: string; paused?: boolean }[]
  }
}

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
/** The chip that was pressed, until something else is shown. */
let style: string | null = null

/** The user comes for it, past all that stands above it. */
let isWanted = false

/** What holds in the chats of Work or of Personal. */
export function openChannelSheet76(id: string): void {
  show(id)
  isWanted = true
  late.openSettingsScreen76?.('custom')
}

export function opened(screen: HTMLElement): void {
  if (isWanted) screen.querySelector('.screen-part')?.scrollIntoView()
  isWanted = false
}

function show(id: string): void {
  shown = id === 'work' ? 'work' : 'personal'
  style = null
  repaint()
}

export function draw(): Markup {
  const { instructions, members, routines = [] } = state.channels76[shown]
  const chosen = style ?? Object.keys(styles).find((name) => styles[name] === instructions && name !== 'Custom')
  const spaces = (['work', 'personal'] as const).map(
    (id) =>
      html`<button type="button" data-press="space" data-id="${id}" aria-pressed="${String(id === shown)}">${spaceName(id)} <small>${countInSpace(id)}</small></button>`,
  )
  const chips = Object.keys(styles).map(
    (name) =>
      html`<button type="button" class="chip" data-press="style" data-id="${name}" aria-pressed="${String(name === (chosen ?? 'Custom'))}">${name}</button>`,
  )
  // The key makes the form anew for another space: what was half written for the first one isn't meant for it.
  return html`
    <div class="segments" role="group" aria-label="Space">${spaces}</div>
    <form class="channel-form" data-key="${shown}" data-submit="keep">
      <label class="field">Instructions <textarea id="chanInstr76" class="input" maxlength="${longestInstructions}" rows="6" placeholder="How should Vexora behave?" dir="auto">${instructions}</textarea></label>
      <div>
        <div id="chanChips76" class="chips" role="group" aria-label="Style">${chips}</div>
        <p class="setting-note">Changes hold from the next answer on.</p>
      </div>
      <label class="field">Members <input id="chanMembers76" class="input" placeholder="Names, comma separated" value="${members.join(', ')}" autocomplete="off" dir="auto" /></label>
      <section class="field">
        <h2>Routines</h2>
        <div id="chanRoutines76" class="channel-text">${
          routines.length > 0
            ? routines.map(({ name, paused }) => html`<p>${name}${paused && ' · paused'}</p>`)
            : html`<p>No routines yet — add one from a chat.</p>`
        }</div>
      </section>
      <div class="setting-buttons">
        <button id="chanSave76" class="button primary">Save</button>
        <button type="button" id="chanNewChat76" class="button" data-press="newChat">+ New chat here</button>
      </div>
    </form>`
}

export const presses = {
  space(id: string) {
    closed()
    show(id)
  },
  style: chooseStyle,
  keep,
  newChat: newChatHere,
}

function chooseStyle(name: string): void {
  style = name
  if (styles[name]) byId<HTMLTextAreaElement>('chanInstr76').value = styles[name]
}

function keep(): void {
  const saved = take()
  late.closeSettingsScreen76?.('custom')
  if (saved !== false) notify20('done', 'Saved')
}

/** Whoever leaves has written it to be followed, as everything else in this screen. */
export function closed(): void {
  if (take()) notify20('done', 'Saved')
}

/** What stands in the fields holds from now on. Null where nothing has changed, false where it could not be saved. */
function take(): boolean | null {
  const field = findId<HTMLTextAreaElement>('chanInstr76')
  if (!field) return null
  const instructions = cut(field.value, longestInstructions)
  const members = byId<HTMLInputElement>('chanMembers76')
    .value.split(',')
    .map((name) => name.trim())
    .filter(Boolean)
    .slice(0, mostMembers)
  const channel = state.channels76[shown]
  if (instructions === channel.instructions && members.join() === channel.members.join()) return null
  Object.assign(channel, { instructions, members })
  return save()
}

function newChatHere(): void {
  const chat = state.chats[createBeside()]!
  Object.assign(chat, { channel76: shown, projectId: null })
  save()
  late.closeSettings76?.()
  switchChat(chat.id)
}
