/*
 * Decides which languages can be spoken and under which code. Both lists are parsed from text
 * once, when the module loads. gateSpeechLanguage117 normalises what it is given, looks in the
 * supported list and then in the preview list, and answers with the listed code, or with an error
 * for the user. ttsServer20 in clip.ts passes this gate before it asks for a clip, and builds its
 * key from the code that comes out.
 */
import { cut } from '#rules/text'

export interface SpeechLanguage {
  /** As in "en-US". */
  code: string
  name: string
}

/** A language without a region means the first of its kind. */
export const SUPPORTED_LANGS117: readonly SpeechLanguage[] = listed(`
  ar-EG Arabic (Egypt); bn-BD Bengali (Bangladesh); nl-NL Dutch (Netherlands); en-IN English (India);
  en-US English (US); fr-FR French (France); de-DE German (Germany); hi-IN Hindi (India);
  id-ID Indonesian (Indonesia); it-IT Italian (Italy); ja-JP Japanese (Japan); ko-KR Korean (Korea);
  mr-IN Marathi (India); pl-PL Polish (Poland); pt-BR Portuguese (Brazil); ro-RO Romanian (Romania);
  ru-RU Russian (Russia); es-US Spanish (US); ta-IN Tamil (India); te-IN Telugu (India); th-TH Thai (Thailand);
  tr-TR Turkish (Turkey); uk-UA Ukrainian (Ukraine); vi-VN Vietnamese (Vietnam)`)

/** They can be spoken, but may sound imperfect. */
export const PREVIEW_LANGS117: readonly SpeechLanguage[] = listed(`
  af-ZA Afrikaans (South Africa); sq-AL Albanian (Albania); am-ET Amharic (Ethiopia); ar-001 Arabic (World);
  hy-AM Armenian (Armenia); az-AZ Azerbaijani (Azerbaijan); eu-ES Basque (Spain); be-BY Belarusian (Belarus);
  bg-BG Bulgarian (Bulgaria); my-MM Burmese (Myanmar); ca-ES Catalan (Spain); ceb-PH Cebuano (Philippines);
  zh-CN Chinese Mandarin (China); zh-TW Chinese Mandarin (Taiwan); hr-HR Croatian (Croatia);
  cs-CZ Czech (Czech Republic); da-DK Danish (Denmark); en-AU English (Australia); en-GB English (UK);
  et-EE Estonian (Estonia); fil-PH Filipino (Philippines); fi-FI Finnish (Finland); fr-CA French (Canada);
  gl-ES Galician (Spain); ka-GE Georgian (Georgia); el-GR Greek (Greece); gu-IN Gujarati (India);
  ht-HT Haitian Creole (Haiti); he-IL Hebrew (Israel); hu-HU Hungarian (Hungary); is-IS Icelandic (Iceland);
  jv-ID Javanese (Java); kn-IN Kannada (India); kok-IN Konkani (India); lo-LA Lao (Laos);
  la-VA Latin (Vatican City); lv-LV Latvian (Latvia); lt-LT Lithuanian (Lithuania);
  lb-LU Luxembourgish (Luxembourg); mk-MK Macedonian (North Macedonia); mai-IN Maithili (India);
  mg-MG Malagasy (Madagascar); ms-MY Malay (Malaysia); ml-IN Malayalam (India); mn-MN Mongolian (Mongolia);
  ne-NP Nepali (Nepal); nb-NO Norwegian Bokmal (Norway); nn-NO Norwegian Nynorsk (Norway); or-IN Odia (India);
  ps-AF Pashto (Afghanistan); fa-IR Persian (Iran); pt-PT Portuguese (Portugal); pa-IN Punjabi (India);
  sr-RS Serbian (Serbia); sd-IN Sindhi (India); si-LK Sinhala (Sri Lanka); sk-SK Slovak (Slovakia);
  sl-SI Slovenian (Slovenia); es-419 Spanish (Latin America); es-MX Spanish (Mexico); sw-KE Swahili (Kenya);
  sv-SE Swedish (Sweden); ur-PK Urdu (Pakistan)`)

/**
 * A function declaration, because the lists above call it before this line is reached. A semicolon
 * after the last entry would add one with an empty code.
 */
function listed(text: string): SpeechLanguage[] {
  return text.split(';').map((entry) => {
    // The first word is the code and the rest the name: "pt-BR Portuguese (Brazil)" gives "pt-BR"
    // and "Portuguese (Brazil)".
    const [code = '', ...name] = entry.trim().split(/\s+/)
    return { code, name: name.join(' ') }
  })
}

/** Norwegian and Filipino are recognised by their older codes. */
const newer: Readonly<Record<string, string>> = { no: 'nb', tl: 'fil' }

/** "en_us" is "en-US"; what stands between the language and its region doesn't count. */
export function normalizeLang117(code: string): string {
  const parts = code.trim().replaceAll('_', '-').split('-')
  const first = parts[0]!.toLowerCase()
  const language = newer[first] ?? first
  // "zh-Hant-TW" becomes "zh-TW", "no" becomes "nb", and empty stays empty.
  return language && parts.length > 1 ? `${language}-${parts.at(-1)!.toUpperCase()}` : language
}

/**
 * An exact code wins; only a bare language falls back to the first entry of its kind, so the order
 * of the lists matters. "pt" finds "pt-BR", but "de-AT" finds nothing, as a region that isn't
 * listed is not exchanged for another.
 */
function find(list: readonly SpeechLanguage[], code: string): SpeechLanguage | undefined {
  const wanted = normalizeLang117(code)
  const isBare = wanted !== '' && !wanted.includes('-')
  return (
    list.find((one) => one.code === wanted) ??
    (isBare ? list.find((one) => one.code.split('-')[0] === wanted) : undefined)
  )
}

/**
 * If `ok` is false, `code` and `name` are empty and `error` is filled. An empty `code` with `ok`
 * true means that no language was asked for.
 */
export interface SpeechGate {
  ok: boolean
  preview: boolean
  /** Empty where the speech service is to find out by itself. */
  code: string
  name: string
  /** For the user. */
  error: string
}

/** The one place that decides whether a language can be spoken. */
export function gateSpeechLanguage117(code: string = ''): SpeechGate {
  const wanted = code.trim()
  const open: SpeechGate = { ok: true, preview: false, code: '', name: '', error: '' }
  if (!wanted || wanted.toLowerCase() === 'auto') return open
  const supported = find(SUPPORTED_LANGS117, wanted)
  // The listed code replaces the one given: "es" goes on as "es-US". As this list is asked first,
  // "es" doesn't reach the preview entry "es-419".
  if (supported) return { ...open, ...supported }
  const preview = find(PREVIEW_LANGS117, wanted)
  if (preview) return { ...open, ...preview, preview: true }
  // The 24 is written out and equals the number of entries in SUPPORTED_LANGS117, so it has to
  // follow that list.
  const error = `I can't speak ${wanted} yet — the voices cover 24 languages, plus more still being refined. Pick one of those, or let me detect it from the text.`
  return { ...open, ok: false, error }
}

/**
 * Empty also for a language that is refused or left open, since `preview` is false there.
 */
export function previewDisclosure117(code?: string): string {
  const { preview, name } = gateSpeechLanguage117(code)
  return preview ? `This voice is still being refined in ${name}, so it may sound imperfect.` : ''
}

/**
 * As long as the cut in clip.ts. If it were shorter, two long texts with the same beginning would
 * share one clip.
 */
const longest = 4000

/**
 * Missing parts get the names of their defaults: no voice and no language with "Hi" give
 * "tts:Kore:auto:Hi". The language is used as it comes, so "de" and "de-DE" share a clip only if
 * the caller has passed them through the gate.
 */
export function ttsCacheKey117(voice: string, language: string, text: string): string {
  return `tts:${voice || 'Kore'}:${language || 'auto'}:${cut(text, longest)}`
}
