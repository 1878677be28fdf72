import { intentTextOf } from '#rules/asks/turn-text'
import { anyOf } from '#rules/phrases'
import { hasPositiveDocAction100, parseDocAction100 } from '#understand/document-actions'

/** "Make a PDF of this." */
export interface PdfOrder {
  /** "notes.pdf", or null when no name was given. */
  filename: string | null
  /** "Don't make a PDF." */
  negated: boolean
  /** Another text is wanted than one that is there already, such as a summary of it, or one about cats. */
  isNew: boolean
}

const asks =
  /^\W*(?:how|what|why|when|where|which|who|is|are|do|does|did|should|wie|was|warum|wann|wo|welche[rs]?|ist|sind|cómo|qué|por qué|comment|pourquoi|qu'est|come|cosa|perché|como|hoe|wat|jak|как|что|почему)(?![\p{L}\d])|怎么|怎樣|如何|为什么|為什麼|どうやって|어떻게/iu

/** What is to be made. "This PDF", "the PDF" and "a summary of a PDF" speak of one that is there. */
const targets = [
  /(?<!\b(?:of|from|inside|within|on|about|in)\s)\b(?:an?|as|to|into|in|one|single)\s+(?:(?!this|that|the|my)\w+\s+)?pdfs?\b(?!\s+(?:in)?to\b)/i,
  /\bpdf\s+(?:of|from|out of|named|called|titled|version|with|about)\b/i,
  /\b(?:create|make|generate|export)\s+(?:me\s+)?pdf\b/i,
  /\b(?:as|to|into|it|named|called|titled)\s+["'“”‘’]?[\w -]+\.pdf\b/i,
  /^\s*\/pdf/i,
]

/** Another text than the one that is there: "a summary", but not "your summary". */
const remakes =
  /(?<!\b(?:your|the|this|that|my)\s)\b(?:summar|translat|shorten|rewrit|rephras|explain|analy[sz]|flash ?card|quiz|outline|bullet|improv)|zusammenfass|fasse?\b.*\bzusammen|übersetz|kürz|resum|traduc|traduz|résum|tradui|riassu|samenvat|vertaal|streść|przetłum|özet|çevir|кратк|перевед|总结|總結|翻译|翻譯|概括|要約|翻訳|요약|번역/i

const refers = anyOf(
  `this, that, it, above, previous, these, pasted, uploaded, attached, your, the text, the document,
  the report, the notes, the file, the answer, daraus, davon, dies, diese, diesen, dieses, diesem, das hier, deine antwort,
  deiner antwort, den text, die antwort, esto, eso, este, ese, tu respuesta, el texto, ceci, cela, ça, cette, ce texte, ta réponse,
  fais-en, questo, questa, ciò, il testo, la risposta, guárdalo, conviértelo, hazlo, ponlo, pásalo, expórtalo, salvalo, convertilo, fallo, salve-o, converta-o, isto, isso, esse, o texto, dit, deze, dat, hiervan, ervan, tego, zapisz to, przekonwertuj to, wyeksportuj to, bunu,
  bundan, şunu, это, этот, этого, его, текст, ответ, هذا, هذه, ذلك`,
  'i',
)
const refersInOtherScripts = /这|這|上面|以上|刚才|剛才|它|これ|この|それ|上の|이것|이걸|이거|그것|위의/

/** "Write a letter and save it as PDF": "it" is the letter, and no text that is there. */
const ofItself =
  /(\b(?:write|draft|compose|create|make|prepare|plan)\b[^.!?\n]{0,60}?\b(?:an?|some) (?!(?:\w+ )?pdf\b)[^.!?\n]{0,60}?(?:,|\band\b|\bthen\b)[^.!?\n]{0,60}?)\bit\b/gi

/**
 * What may point at a text that is there. "All that I told you" doesn't, nor does the "it" of "It should name the date" in a
 * longer message.
 */
function pointing(text: string): string {
  const bare = text
    .replace(/\bthat(?= (?:i|we|you|he|she|they|is|are|was|were|has|have|will|can|the|my|our)\b)/gi, '')
    .replace(ofItself, '$1')
  const sentences = bare.split(/(?<=[.!?])\s+|\n+/)
  return sentences.length > 2 ? sentences.filter((sentence) => /pdf/i.test(sentence)).join(' ') : bare
}

/** "Convert to PDF" leaves out what is plain. */
const isBare = (text: string) => /^\W*(?:please )?(?:convert|export|save|download|print)\b.{0,20}\bpdf\W*$/i.test(text)

/** The word itself is the same in all languages; what is to be done with it is not. */
const otherVerbs = anyOf(
  `mach, mache, machen, erstell, erstelle, erstellen, erzeuge, wandle, wandel, konvertiere, speicher, speichere, exportiere, gib,
  schreib, schreibe, brauche, möchte, hätte, haz, hazme, crea, créame, genera, convierte, exporta, guarda, pasa, necesito, quiero, guárdalo, conviértelo, hazlo, ponlo, pásalo, expórtalo, salvalo, convertilo, fallo, salve-o, converta-o,
  fais, fais-en, faites, crée, créer, génère, convertis, exporte, enregistre, mets, transforme, fai, fammi, fanne, converti, esporta,
  salva, trasforma, faça, faz, crie, cria, gere, converta, converte, exporte, salve, maak, zet, exporteer, bewaar, converteer, zrób,
  stwórz, zapisz, wygeneruj, przekonwertuj, yap, oluştur, kaydet, dönüştür, сделай, создай, сохрани, преобразуй, конвертируй,
  экспортируй, зроби, створи, збережи, أنشئ, اصنع, حول, احفظ, اجعل`,
  'i',
)
const otherTargets =
  /(?<![\p{L}\d])(?:(?:ein|eine|einen|un|una|um|een|bir)\s+(?:\p{L}+\s+)?|(?:als|como|in|en|em|zu|zum|jako|w|do|в|как|daraus|hiervan|z tego|из (?:этого|него))\s+)pdf(?![a-z])|pdf\s+olarak|pdf['’](?:e|ye)|(?:إلى|ملف)\s*pdf/iu
const inOtherScripts =
  /(?:做成|做个|做個|做一|生成|制作|製作|创建|建立|转换|轉換|转成|轉成|转为|轉為|导出|匯出|輸出|保存|存成|存为|变成|變成)[^。？！?!\n]{0,12}pdf|pdf\s*(?:に(?:して|変換|保存)|を(?:作|生成)|で(?:保存|出力)|化して|로 (?:만들|변환|저장|내보)|파일로|를 만들)/i
const otherRefusals = anyOf(
  'kein, keine, keinen, nicht, ohne, sin, sans, pas, senza, sem, não, nie, не, без, geen, niet, non, no',
  'i',
)

const neutral = anyOf(
  `create, make, generate, export, convert, turn, save, write, put, please, can, could, you, me, a, an, the, as, of, to, into, in, it,
  this, that, these, following, below, above, here, text, document, file, notes, version, format, with, and, pdf, for, from, is, my`,
  'gi',
)

/** "Make an invoice as a PDF for Ann Lee" says what is to be written; "Make a PDF of this" doesn't. */
export function describesNew(order: string): boolean {
  const rest = order.replace(/\b(?:named|called|titled)\b.*$|[\w-]+\.pdf\b/gim, '').replace(neutral, ' ')
  return !refers.test(pointing(order)) && (rest.match(/\p{L}{2,}/gu)?.length ?? 0) > 2
}

/** Reads a message as an order to make a PDF. Null when it is none. */
export function pdfOrder(text: string): PdfOrder | null {
  const own = intentTextOf(text).trim()
  if (!/pdf/i.test(own) || asks.test(own)) return null
  const isNew = remakes.test(own) || !(refers.test(pointing(own)) || isBare(own) || refersInOtherScripts.test(own))
  const edges = own.length <= 600 ? [own] : [own.slice(0, 320), own.slice(-320)]
  for (const edge of edges) {
    const action = parseDocAction100(edge)
    const negated = action?.negated === true && !hasPositiveDocAction100(own)
    if (action && (negated || targets.some((target) => target.test(edge)))) return { ...action, negated, isNew }
  }
  const isOther = edges.some(
    (edge) =>
      inOtherScripts.test(edge) || (otherVerbs.test(edge) && otherTargets.test(edge) && !otherRefusals.test(edge)),
  )
  return isOther && !/不要|别|別|不用/.test(own) ? { filename: null, negated: false, isNew } : null
}
