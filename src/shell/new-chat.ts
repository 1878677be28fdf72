/*
 * Starts ordinary and temporary chats, leaves temporary ones, and switches the app between chat
 * and work. The functions change the shared state and session first and then paint, because what
 * is shown is read from there. The buttons of the temporary chat follow through shows, so they are
 * also right when another part of the app changes the chat.
 */
import { closeSidebar, createBeside, createChat, leaveFiles, showDraft, switchChat } from '#chats/chat'
import { removeChat } from '#chats/lists/delete-chat'
import { newChat } from '#chats/new-chat'
import { focusComposer } from '#chats/writing/composer'
import { paintNow, repaint, shows } from '#core/shows'
import { openChat, session, state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { clearAttachments } from '#files/attachment'
import { icon } from '#kit/icons'
import { paint } from '#kit/markup'
import { byId, onPress } from '#kit/page'
import { findAnew } from '#shell/find-in-chat'
import { syncWelcomeMode184 } from '#shell/welcome'

export function wireNewChat(): void {
  for (const id of ['newChatBtn', 'topNewChat']) byId(id).addEventListener('click', startNewChat)
  byId('tempChatBtn').addEventListener('click', () => (isTemporary() ? leaveTemporaryChat() : startTemporaryChat()))
  shows(showWhetherTemporary)
  showWhetherTemporary()
}

export function startNewChat(): void {
  // createBeside answers with the id of the chat, which is looked up in the state here.
  const chat = state.chats[createBeside()]!
  paintNow()
  findAnew()
  closeSidebar()
  showDraft(chat, '')
  focusComposer()
}

/** Nothing in it is saved or learnt, and no list shows it. */
function startTemporaryChat(): void {
  const left = openChat()
  for (const chat of Object.values(state.chats)) {
    // Temporary chats that were never written in are dropped, so switching back and forth doesn't
    // gather them. One with messages stays.
    if (isTemporary(chat) && chat.messages.length === 0) delete state.chats[chat.id]
  }
  const chat = newChat('Temporary chat', { id: `c_temp_${Date.now()}`, ephemeral: true })
  session.isTemporary = true
  state.chats[chat.id] = chat
  // The chat that was open is read at the top, before currentChatId moves on, so that its files
  // can be left with it.
  if (left) leaveFiles(left, chat.id)
  state.currentChatId = chat.id
  showDraft(chat, '')
  // This is the line that setAppMode76 fills with the words of the mode; here it tells of the
  // temporary chat instead.
  const subtitle = byId('welcomeSub184')
  subtitle.textContent = "This chat won't appear in your history."
  subtitle.classList.remove('hidden')
  paintNow()
  findAnew()
  closeSidebar()
  focusComposer()
}

/** With all that was written and all that runs in it. */
function leaveTemporaryChat(): void {
  const chat = openChat()
  // Another chat may be open by now, and an ordinary one must not be removed.
  if (isTemporary(chat)) removeChat(chat!.id)
  clearAttachments()
  switchChat(createChat())
  showDraft(openChat())
  focusComposer()
}

function showWhetherTemporary(): void {
  const isOn = isTemporary()
  byId('tempPill').classList.toggle('on', isOn)
  byId('tempBanner187').classList.toggle('hidden', !isOn)
  const button = byId('tempChatBtn')
  const on = String(isOn)
  // The button already shows this state, so its title and icon needn't be painted again. The pill
  // and the banner are set before this, on every call.
  if (button.getAttribute('aria-pressed') === on) return
  button.setAttribute('aria-pressed', on)
  button.title = isOn ? 'Leave the temporary chat' : 'Start a temporary chat'
  button.setAttribute('aria-label', button.title)
  paint(button, icon(isOn ? 'temporary-on' : 'temporary'))
}

/** What each mode is good for. */
const modes = { chat: 'Questions · Writing · Code · Memory', work: 'Plans · Drafts · Code · Projects' }

export function wireAppMode(): void {
  onPress(byId('modeToggle'), { 'data-mode': setAppMode76 })
  shows(syncWelcomeMode184)
  syncWelcomeMode184()
}

/** Any other word than "work" means "chat". */
export function setAppMode76(name: string): void {
  // "work" gives "work"; "chat", an empty word or an unknown one gives "chat", so the lookup in
  // modes below finds its text.
  const mode = name === 'work' ? 'work' : 'chat'
  session.appMode = mode
  for (const button of byId('modeToggle').querySelectorAll<HTMLElement>('.mode-btn')) {
    const chosen = button.dataset.mode === mode
    button.classList.toggle('active', chosen)
    button.setAttribute('aria-pressed', String(chosen))
  }
  byId('welcomeSub184').textContent = modes[mode]
  repaint()
}
