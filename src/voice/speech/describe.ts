import { contentWords117 } from '#voice/speech/verify'
import type { VoicePreset } from '#voice/voices'

/** How the voices are described in other words and languages, by the beginnings of words. */
const alike: Readonly<Record<string, string>> = {
  ara: 'freundlich herzlich warm nett cálid amable simpátic chaleureu aimable cald gentil female woman weiblich frau femenin mujer féminin femme femminil donna mulher',
  eve: 'fröhlich munter lebhaft heiter energisch alegre enérgic animad joyeu énergique allegr high young hoch hell jung',
  leo: 'stark kräftig bestimmt autoritär fuerte autoritari forte deep low bass male man masculin tief männlich mann hombre homme maschil uomo homem grave profund profond',
  rex: 'klar deutlich sicher selbstbewusst clar segur clair sicur',
  sal: 'ausgewogen ausgeglichen glatt equilibrad équilibr equilibrat',
  gork: 'faul träge lässig perezos paresseu pigr preguiços',
  carina: 'sanft weich ruhig beruhigend einfühlsam suave tranquil dulce doux douce calme calma dolce',
  zagan: 'mächtig gewaltig dramati dramáti potente poderos puissant',
}

/** The voice that has most of the words in how it is described and introduces itself; of several, the first. */
export function matchVoiceByDescription117(text: string, presets: readonly VoicePreset[]): VoicePreset | null {
  const wanted = contentWords117(text)
  let best: { preset: VoicePreset | null; score: number } = { preset: null, score: 0 }
  for (const preset of presets) {
    const known = new Set(contentWords117(`${preset.name} ${preset.desc} ${preset.intro}`))
    const beginnings = alike[preset.id]?.split(' ') ?? []
    const isLike = (word: string) => known.has(word) || beginnings.some((beginning) => word.startsWith(beginning))
    const score = wanted.filter(isLike).length
    if (score > best.score) best = { preset, score }
  }
  return best.preset
}
