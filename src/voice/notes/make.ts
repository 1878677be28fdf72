/*
 * Speaks the text of the composer and attaches the result as one WAV file. The click handler
 * checks the text, locks the button while the note is rendered and, if the same chat is still
 * open, hands the file to the intake and then writes the links below the text. Rendering asks for
 * the clips one after another and joins them. It gives either a complete note or the name of a
 * failure, and that name picks the notice.
 */
import { changeComposerEnd, composerField, typedText } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { handleFiles } from '#files/intake'
import { notify20 } from '#kit/notices'
import { dayText, deviceZone, partsIn } from '#rules/time/calendar'
import { PATIENCE } from '#rules/wire/patience'
import { concatWav117 } from '#voice/podcast/audio'
import { chunksOf } from '#voice/read-aloud/read-aloud'
import { checkLanguage105, prepareSpokenText105, voiceForSpeaker105 } from '#voice/read-aloud/text'
import { ttsServer20 } from '#voice/speech/clip'
import { serverVoiceFor76 } from '#voice/voices'

const longest = 4000

type Failure = 'empty' | 'no-tts' | 'partial-render' | 'render-failed'

const failures: Readonly<Record<Failure, string>> = {
  empty: 'There was nothing to turn into a voice note.',
  'no-tts': 'The voice service is not available right now. Your text is still in the message box — try again.',
  'partial-render':
    'The voice note came back incomplete, so nothing was attached. Your text is still in the message box — try again.',
  'render-failed': 'The voice note could not be made. Your text is still in the message box — try again.',
}

/** What stands in the composer is spoken into a file that goes along with it. */
export async function addVoiceNote(button: HTMLButtonElement): Promise<void> {
  const text = typedText()
  if (!text) return void notify20('action', 'Type the voice note text in the message box first.')
  if (text.length > longest) return void notify20('action', 'Voice note text must be 4,000 characters or fewer.')
  // Rendering takes time and another chat may be opened meanwhile, so the id is kept for
  // comparison afterwards.
  const { currentChatId } = state
  button.disabled = true
  button.ariaBusy = 'true'
  const note = await guard('Making a voice note', () => renderVoiceNote105(text, state.voice76), 'render-failed')
  button.disabled = false
  button.ariaBusy = null
  if (typeof note === 'string') {
    // The language is looked at only after a failure: if the voice can't speak it, saying so helps
    // more than advice to try again. Empty text keeps its own message.
    const isSpoken = note === 'empty' || checkLanguage105(text).supported
    return void notify20('action', isSpoken ? failures[note] : 'That text is in a language the voice cannot speak yet.')
  }
  if (state.currentChatId !== currentChatId) {
    return void notify20('action', 'You have left the chat of the voice note, so it was not attached.')
  }
  const { file, spoken, links } = note
  await handleFiles([file], { known: { text: spoken, audio: true, isOnlyCopy: true } })
  // The tile tells why it can't come along.
  if (attachedFiles.find((one) => one.file === file)?.status !== 'ready') return
  // Comes last, so that a file that was not accepted leaves no line of links in the message.
  addLinks(links)
  notify20('done', 'Voice note added. Tap the blue Send button when you are ready.')
}

/** Nobody says an address aloud. */
function addLinks(links: readonly string[]): void {
  const written = composerField()?.value ?? ''
  const line = `Links: ${links.join(' ')}`
  // Text that already ends with this very line is left alone, so the line doesn't stand there
  // twice in a row.
  if (links.length > 0 && !written.endsWith(line)) changeComposerEnd(`${written.trimEnd()}\n\n${line}`)
}

export interface VoiceNote {
  file: File
  spoken: string
  links: string[]
}

/** It sounds as if the text were read aloud, and comes whole or not at all. */
export async function renderVoiceNote105(text: string, voice: string): Promise<VoiceNote | Failure> {
  const { chunks, speakers105 } = chunksOf(text)
  if (chunks.length === 0) return 'empty'
  const clips: ArrayBuffer[] = []
  for (const { text: piece, speaker, language } of chunks) {
    const preset = voiceForSpeaker105(speaker, speakers105, voice)
    const clip = await ttsServer20(piece, serverVoiceFor76(preset), language, PATIENCE.page.recording)
    // The first missing clip ends the work. With none before it the service counts as unavailable;
    // after one or more, the note is incomplete and the clips so far are dropped.
    if (!clip) return clips.length > 0 ? 'partial-render' : 'no-tts'
    clips.push(await (await fetch(clip)).arrayBuffer())
  }
  const joined = concatWav117(clips)
  if (!joined.ok) return 'render-failed'
  // The file is named after the pieces as they were spoken, not after the text as typed, and this
  // text goes along with it.
  const spoken = chunks.map((chunk) => chunk.text).join(' ')
  const file = new File([joined.buffer], filenameFor105(spoken), { type: 'audio/wav' })
  return { file, spoken, links: prepareSpokenText105(text).links }
}

const mostWords = 6
const longestName = 60

export function filenameFor105(text: string, now: number = Date.now()): string {
  const words = text.toLowerCase().match(/[\p{L}\p{M}\p{N}-]+/gu) ?? []
  // Six words at most, then sixty characters, so a long last word may be cut. Text without letters
  // or digits, such as "…!", leaves an empty string and gets the fixed name.
  const name = words.slice(0, mostWords).join('-').slice(0, longestName) || 'voice-note'
  return `voice-note-${dayText(partsIn(now, deviceZone()))}-${name}.wav`
}
