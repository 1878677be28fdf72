import { repaint } from '#core/shows'
import { state } from '#core/state'
import { notify20 } from '#kit/notices'
import { state as fleet } from '#relay/nodes'
import { canRecognise } from '#voice/call/recognition'
import { dictation, isAwaited } from '#voice/dictation/now'
import { placeWords } from '#voice/dictation/placing'
import { tellResult } from '#voice/dictation/write-down'
import { offerEars } from '#voice/transcribe/server-form'

/** Whether nobody listens here whom the user has set up. What isn't known yet counts as there. */
export function isWithoutEars(): boolean {
  const known = Object.values(fleet.health).map(({ providers }) => providers)
  return known.length > 0 && known.every((one) => one?.transcribe === false && one.gemini === false)
}

const noEars = "I can't write down what you say yet: that takes a server that turns speech into text."

/** By the recognition of the browser itself, where it has one. It shows each word while it is said. */
export function dictateByBrowser(): void {
  if (!canRecognise()) {
    offerEars(noEars)
    return
  }
  const recognition = new (window.SpeechRecognition ?? window.webkitSpeechRecognition)!()
  const chatId = state.currentChatId
  Object.assign(recognition, {
    lang: state.speechLanguage117 || navigator.language,
    interimResults: true,
    continuous: true,
  })
  const heard: string[] = []
  let written = 0
  let trouble = ''
  let end = () => {}
  recognition.onresult = ({ results }) => {
    const all = Array.from(results)
    for (; all[written]?.isFinal; written += 1) {
      const words = all[written]![0]?.transcript.trim()
      if (!words) continue
      heard.push(words)
      placeWords(words, { chatId, before: '' })
    }
    dictation.hearing = all
      .slice(written)
      .map((one) => one[0]?.transcript ?? '')
      .join('')
    repaint()
  }
  recognition.onerror = ({ error }) => {
    // Somebody who thinks is silent for a while.
    if (error !== 'no-speech' && error !== 'aborted') trouble = error
  }
  // Browsers end it by themselves after a minute, or a silence.
  recognition.onend = () => {
    written = 0
    if (dictation.stop && !trouble) return recognition.start()
    Object.assign(dictation, { since: 0, stop: null, hearing: '' })
    repaint()
    const isSending = isAwaited()
    end()
    if (trouble === 'not-allowed') notify20('fail', 'The microphone is unavailable just now — type it instead.')
    else if (trouble) offerEars(noEars)
    else if (!isSending) tellResult(heard)
  }
  dictation.since = Date.now()
  dictation.stop = () => {
    dictation.stop = null
    const over = new Promise<void>((resolve) => {
      end = resolve
    })
    recognition.stop()
    return over
  }
  recognition.start()
  repaint()
}
