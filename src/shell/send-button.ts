import { composerField, focusComposer, noteTyping, typedText } from '#chats/writing/composer'
import { firstChat, keepDraft } from '#chats/writing/composer-draft'
import { autosizeComposer76, wireComposerKeyboard20, wireComposerSize } from '#chats/writing/composer-size'
import { shows } from '#core/shows'
import { openChat } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { hideTyping } from '#talk/progress'
import { setStatus } from '#talk/status'
import { send } from '#turn/sending/send'
import { canStop, stopChat } from '#turn/stop'
import { isDictating } from '#voice/dictation/now'

/** One button for Send and Stop. What a press does is decided at the press, never by what was painted. */
export function wireSendButton(): void {
  byId('sendBtn').addEventListener('click', press)
}

export function wireComposer(): void {
  const input = composerField()!
  input.addEventListener('input', (event) => {
    noteTyping(event as InputEvent)
    autosizeComposer76()
    updateSendBtnState()
    keepDraft(openChat() ?? firstChat, input.value)
  })
  wireComposerSize()
  wireComposerKeyboard20()
  shows(updateSendBtnState)
  updateSendBtnState()
}

let painted = ''

/** Called on every keystroke, and touches the page only when the answer has changed. */
export function updateSendBtnState(): void {
  const ready = isReady()
  const look = ready ? 'ready' : canStop(openChat()) ? 'generating' : ''
  const button = byId('sendBtn')
  if (look === painted && button.dataset.look === look) return
  painted = look
  button.dataset.look = look
  button.classList.toggle('ready', look === 'ready')
  button.classList.toggle('generating', look === 'generating')
  button.title = { ready: 'Send', generating: 'Stop', '': 'Write a prompt first' }[look]!
  button.setAttribute('aria-label', look === 'generating' ? 'Stop' : 'Send')
}

function isReady(): boolean {
  return typedText() !== '' || attachedFiles.length > 0 || isDictating()
}

function press({ detail: taps }: UIEvent): void {
  // The second tap of a double tap finds Stop where Send was, and nobody means that.
  if (taps > 1) return
  const chat = openChat()
  if (isReady()) {
    void send()
  } else if (chat && canStop(chat)) {
    stopChat(chat)
    hideTyping()
    setStatus('Stopped')
    updateSendBtnState()
  } else {
    focusComposer()
    notify20('Write a prompt first')
  }
}
