import { guard } from '#core/guard'
import { ttsBridge20, ttsGetVoices20 } from '#voice/read-aloud/device-voices'

/** What of a device's voice counts here. */
export interface DeviceVoice {
  name: string
  lang: string
}

interface Hint {
  sex: 'female' | 'male'
  /** Such as "en-GB". */
  accent?: string
}

/** A way to speak, in whatever language a text has. So none of them has a language of its own. */
export interface VoicePreset {
  /** As it is stored. */
  id: string
  /** How the relay's speech route calls it. */
  serverVoice: string
  name: string
  tag?: string
  desc: string
  pitch: number
  rate: number
  /** Which of a device's voices suit it, the best first. */
  prefer: Hint[]
  /** How it introduces itself. */
  intro: string
}

const woman: Hint[] = [{ sex: 'female', accent: 'en-GB' }, { sex: 'female', accent: 'en-US' }, { sex: 'female' }]
const man: Hint[] = [{ sex: 'male', accent: 'en-GB' }, { sex: 'male', accent: 'en-US' }, { sex: 'male' }]

/** The first is the default. The order decides which voice of the device each one gets where nothing else does. */
export const VOICE_LIBRARY76: readonly VoicePreset[] = [
  {
    id: 'vexo',
    serverVoice: 'Kore',
    name: 'Vexo',
    tag: 'Device default',
    desc: 'Vexora’s own voice — your device’s default.',
    pitch: 1,
    rate: 1,
    prefer: [],
    intro: "Hi, I'm Vexo. I'm the voice built into Vexora — this is how I sound reading your replies.",
  },
  {
    id: 'ara',
    serverVoice: 'Sulafat',
    name: 'Ara',
    desc: 'Warm and friendly.',
    pitch: 1.1,
    rate: 1,
    prefer: woman,
    intro: "Hi, I'm Ara. Warm and friendly — this is how I'll sound reading your replies.",
  },
  {
    id: 'eve',
    serverVoice: 'Laomedeia',
    name: 'Eve',
    desc: 'Energetic and upbeat.',
    pitch: 1.25,
    rate: 1.1,
    prefer: woman,
    intro: "Hi, I'm Eve! Energetic and upbeat — this is how I'll sound reading your replies.",
  },
  {
    id: 'leo',
    serverVoice: 'Orus',
    name: 'Leo',
    desc: 'Authoritative and strong.',
    pitch: 0.85,
    rate: 0.95,
    prefer: man,
    intro: "Hello, I'm Leo. Authoritative and strong — this is how I'll sound reading your replies.",
  },
  {
    id: 'rex',
    serverVoice: 'Iapetus',
    name: 'Rex',
    desc: 'Confident and clear.',
    pitch: 0.95,
    rate: 1,
    prefer: man,
    intro: "Hi, I'm Rex. Confident and clear — this is how I'll sound reading your replies.",
  },
  {
    id: 'sal',
    serverVoice: 'Algieba',
    name: 'Sal',
    desc: 'Smooth and balanced.',
    pitch: 1,
    rate: 0.95,
    prefer: man,
    intro: "Hi, I'm Sal. Smooth and balanced — this is how I'll sound reading your replies.",
  },
  {
    id: 'gork',
    serverVoice: 'Umbriel',
    name: 'Gork',
    desc: 'Lazy.',
    pitch: 0.8,
    rate: 0.85,
    prefer: man,
    intro: "Hey, I'm Gork. Lazy and laid back — this is how I'll sound reading your replies.",
  },
  {
    id: 'carina',
    serverVoice: 'Achernar',
    name: 'Carina',
    desc: 'Soft, empathetic, and soothing.',
    pitch: 1.15,
    rate: 0.9,
    prefer: woman,
    intro: "Hello, I'm Carina. Soft, empathetic, and soothing — this is how I'll sound reading your replies.",
  },
  {
    id: 'zagan',
    serverVoice: 'Fenrir',
    name: 'Zagan',
    desc: 'Powerful, dramatic, and unmistakable.',
    pitch: 0.75,
    rate: 0.9,
    prefer: man,
    intro: "I am Zagan. Powerful, dramatic, and unmistakable — this is how I'll sound reading your replies.",
  },
]

export function voicePreset76(id?: string): VoicePreset {
  return VOICE_LIBRARY76.find((preset) => preset.id === id) ?? VOICE_LIBRARY76[0]!
}

export function serverVoiceFor76(id?: string): string {
  return voicePreset76(id).serverVoice
}

const codeOf = (language?: string) => (language ?? '').toLowerCase().replaceAll('_', '-')

/** Those that speak the language; of a device that has none, all. */
function poolOf<V extends DeviceVoice>(voices: readonly V[], language: string): readonly V[] {
  const own = voices.filter(({ lang }) => codeOf(lang).split('-')[0] === codeOf(language).split('-')[0])
  return own.length > 0 ? own : voices
}

const says: Readonly<Record<Hint['sex'], RegExp>> = {
  female: /(?<![a-z])female(?![a-z])/,
  male: /(?<![a-z])male(?![a-z])/,
}

/** The voice of the device that comes closest to a preset, by what its name tells. */
export function matchVoicePreset76<V extends DeviceVoice>(
  voices: readonly V[],
  { prefer }: Pick<VoicePreset, 'prefer'>,
  language: string = 'en',
): V | null {
  const pool = poolOf(voices, language)
  for (const { sex, accent } of prefer) {
    const found = pool.find(
      ({ name, lang }) => says[sex].test((name ?? '').toLowerCase()) && codeOf(lang).startsWith(codeOf(accent)),
    )
    if (found) return found
  }
  return null
}

export interface VoiceParams {
  voice: DeviceVoice | null
  /** Empty: the device chooses. */
  voiceName: string
  pitch: number
  rate: number
}

/** How a device speaks as a preset. No two of them sound the same, even where there is a single voice. */
export function resolveVoiceParams76(preset: VoicePreset, language: string = 'en'): VoiceParams {
  const voices = deviceVoices()
  const pool = poolOf(voices, language)
  const place = Math.max(0, VOICE_LIBRARY76.indexOf(preset))
  const voice = matchVoicePreset76(voices, preset, language) ?? pool[place % pool.length] ?? null
  return { voice, voiceName: voice?.name ?? '', pitch: preset.pitch, rate: preset.rate }
}

function deviceVoices(): readonly DeviceVoice[] {
  const own = ttsGetVoices20()
  if (own.length > 0) return own
  return guard('Asking the app for its voices', () => {
    const listed: unknown = JSON.parse(ttsBridge20()?.getVoices?.() || '[]')
    return Array.isArray(listed) ? (listed as DeviceVoice[]) : []
  }, [])
}

/** The preset that goes by a name which somebody has said. */
export function resolveVoiceId117(name: string): string | null {
  const said = name.trim().toLowerCase()
  return VOICE_LIBRARY76.find(({ id, name }) => said === id || said === name.toLowerCase())?.id ?? null
}
