import type { Message } from '#core/records'

type Listen = (samples: Float32Array, chunkSeconds: number) => Promise<{ text: string }>

interface Transcription {
  transcribeSamplesLocal117: Listen
  /** Whether speech of that many seconds fits into the memory; `error` tells the user. */
  preflightTranscribe117?(seconds: number): { ok: true } | { ok: false; error: string }
  transcribeChunked117(
    samples: Float32Array,
    seconds: number,
    options: {
      file: File
      chunkSeconds: number
      language: string
      route: string
      legs: {
        local: Listen
        remote(wav: string, type: string, place: number, language: string): Promise<{ text: string }>
      }
    },
  ): Promise<{ text: string; complete: boolean; via?: 'local' | 'remote' | 'reused' | 'none' } | null>
}

declare module '#core/late' {
  interface Wishes {
    /** Turns long speech into text, piece by piece, on this device or through the relay. */
    Transcribe117: Transcription
    transcribeAudioGroq65(wav: string, type: string, language: string): Promise<{ text: string }>
    transcribeAudioRelay65(wav: string, type: string, language: string, geminiOnly: boolean): Promise<{ text: string }>
    /** The user's settings for it. */
    __vexoraTranscribeChunk117(): number
    __vexoraSpeechLanguage117(): string
    __vexoraTranscribeRoute117(): string
    bindDictation105(): void
    wireMic20(): void
    /** A clip of the text, spoken by the service, by its address in this page. Null when there is none. */
    ttsServer20(text: string, voice: string, language?: string): Promise<string | null>
    /** The service's name for a voice of ours; for the user's own without an id. */
    serverVoiceFor76(preset?: string): string
    gateSpeechLanguage117(
      language: string,
    ): { ok: true; code: string; preview: boolean; disclosure: string } | { ok: false; error: string }
    /** Renders an episode anew, for a retry that is counted elsewhere. */
    __vexoraPodcastRender117(episodeId: string): Promise<{ ok: boolean }>
    /** How to speak in the call that is under way. */
    voiceCallStyle(): string
    /** Ends what is being read aloud, with all that would follow. */
    ttsStop20(): void
    ttsToggle20(message: Message, button: HTMLElement): void
  }
}
