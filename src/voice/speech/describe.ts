/*
 * Finds the preset that fits a description in free words. A word that tells the sex narrows the
 * choice first; then each preset left gets a point for each wanted word found in its own texts or,
 * by its beginning, in `alike`. The highest score wins.
 */
import { contentWords117 } from '#voice/speech/verify'
import type { VoicePreset } from '#voice/voices'

/** How the voices are described in other words and languages, by the beginnings of words. */
const alike: Readonly<Record<string, string>> = {
  ara: 'freundlich herzlich warm nett cálid amable simpátic chaleureu aimable cald gentil',
  eve: 'fröhlich munter lebhaft heiter energisch alegre enérgic animad joyeu énergique allegr high young hoch hell jung',
  leo: 'stark kräftig bestimmt autoritär fuerte autoritari forte deep low bass tief grave profund profond',
  rex: 'klar deutlich sicher selbstbewusst clar segur clair sicur',
  sal: 'ausgewogen ausgeglichen glatt equilibrad équilibr equilibrat',
  gork: 'faul träge lässig perezos paresseu pigr preguiços',
  carina: 'sanft weich ruhig beruhigend einfühlsam suave tranquil dulce doux douce calme calma dolce',
  zagan: 'mächtig gewaltig dramati dramáti potente poderos puissant',
}

/**
 * Words are compared from their beginning, so "female" doesn't count as "male".
 */
const sexes: Readonly<Record<'female' | 'male', string>> = {
  female: 'female woman women lady girl weiblich frau femenin mujer féminin femme femminil donna mulher',
  male: 'male man men guy gentleman masculin männlich mann hombre homme maschil uomo homem',
}

/**
 * An empty beginning has to be left out, since every word starts with it: a preset without an
 * entry in `alike` would match everything. "freundliche" starts with "freundlich" and so counts
 * for ara.
 */
const isAnyOf = (word: string, beginnings: string = '') =>
  beginnings.split(' ').some((beginning) => beginning !== '' && word.startsWith(beginning))

/** The voice that has most of the words in how it is described and introduces itself; of several, the first. */
export function matchVoiceByDescription117(text: string, presets: readonly VoicePreset[]): VoicePreset | null {
  // "A woman's voice"
  const wanted = contentWords117(text.replace(/['’]s(?!\p{L})/gu, ''))
  // Female is asked first and wins where both are named.
  const sex = (['female', 'male'] as const).find((one) => wanted.some((word) => isAnyOf(word, sexes[one])))
  const fitting = presets.filter(({ prefer }) => !sex || prefer[0]?.sex === sex)
  // The sex alone is enough for an answer: the first fitting preset. Without it, and without a
  // matching word, the answer is null.
  let best: { preset: VoicePreset | null; score: number } = { preset: (sex && fitting[0]) || null, score: 0 }
  for (const preset of fitting) {
    const known = new Set(contentWords117(`${preset.name} ${preset.desc} ${preset.intro}`))
    const score = wanted.filter((word) => known.has(word) || isAnyOf(word, alike[preset.id])).length
    // Only a higher score replaces the best, so the earlier preset keeps a tie.
    if (score > best.score) best = { preset, score }
  }
  return best.preset
}
