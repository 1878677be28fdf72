import type { VoicePreset } from '#voice/library'
import { contentWords117 } from '#voice/speech/verify'

/** The voice that has most of the words in how it is described and introduces itself; of several, the first. */
export function matchVoiceByDescription117(text: string, presets: readonly VoicePreset[]): VoicePreset | null {
  const wanted = contentWords117(text)
  let best: { preset: VoicePreset | null; score: number } = { preset: null, score: 0 }
  for (const preset of presets) {
    const known = new Set(contentWords117(`${preset.name} ${preset.desc} ${preset.intro}`))
    const score = wanted.filter((word) => known.has(word)).length
    if (score > best.score) best = { preset, score }
  }
  return best.preset
}
