import { repaint } from '#core/shows'

export type CallState =
  | 'idle'
  | 'connecting'
  | 'connected'
  | 'listening'
  | 'transcribing'
  | 'thinking'
  | 'speaking'
  | 'paused'
  | 'reconnecting'

/** How to speak in a call. The note goes to whoever answers. */
export const styles = {
  custom: { name: 'Custom', note: '' },
  assistant: { name: 'Assistant', note: 'Answer helpfully and directly, in a natural conversational way.' },
  therapist: {
    name: 'Therapist',
    note: 'Answer like a supportive listener: reflect feelings first, ask gentle questions, keep it warm.',
  },
  friendly: { name: 'Friendly', note: 'Answer in a warm, friendly way, like a good friend.' },
  professional: { name: 'Professional', note: 'Answer in a clear, professional way, well organised and to the point.' },
} as const

const imagineNote =
  'The user is in image mode: when they describe something to make, make the image with the app’s image tools and say what you made.'

/** The one call of this page. Its settings last as long as the page; nothing of it is stored. */
export const call = {
  state43: 'idle' as CallState,
  /** What is told below the portrait. */
  line: '',
  /** What the browser has recognised so far. */
  heard: '',
  /** In which the user speaks, as far as it is known. */
  language: 'en',
  voiceId43: 'vexo',
  personality43: 'assistant' as keyof typeof styles,
  /** "push": only what is said while the button is held, or over an answer. */
  activation43: 'default' as 'default' | 'push',
  speed43: 1,
  imagineMode62: false,
  /** What the user wants. Whether it can be had is another matter. */
  micOn43: true,
  speakerOn43: true,
  cameraOn43: false,
  retryCount43: 0,
  episodePlaying117: false,
}

/** Also while it waits, for the user or for a connection. */
export function isLive43(): boolean {
  return call.state43 !== 'idle'
}

/** Something may go on by itself. */
export const isActive = (): boolean => isLive43() && call.state43 !== 'paused'

export const isHandsFree = (): boolean => call.activation43 === 'default' && call.micOn43

export function setState43(next: CallState, label: string = next): void {
  call.state43 = next
  call.line = label
  repaint()
}

/** The one way in which a call tells the user something. What comes next takes its place. */
export function notify43(text: string): void {
  call.line = text
  repaint()
}

/** For whoever answers while a call is under way. */
export function voiceCallStyle(): string {
  if (!isLive43()) return ''
  const { note } = styles[call.personality43]
  return call.imagineMode62 ? `${note} ${imagineNote}` : note
}
