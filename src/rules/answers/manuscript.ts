import { codeBlocks } from '#rules/builds/reply-files'
import { anyOf } from '#rules/phrases'

const offers = anyOf(
  `let me know, feel free, would you like, do you want me, shall I, I can also, happy to adjust, happy to help, hope this helps,
  sag mir, sagen Sie mir, sag Bescheid, möchtest du, möchten Sie, soll ich, gerne anpassen, dime si, avísame, quieres que,
  si quieres, n'hésitez pas, n'hésite pas, souhaitez-vous, voulez-vous que, veux-tu que, fammi sapere, vuoi che, me avise`,
  'i',
)
const ofChanges = anyOf(
  `adjust, change, changes, edit, edits, add, adapt, tailor, customize, customise, expand, modify, revise, refine, version, format,
  anything else, anpassen, ändern, Änderungen, ergänzen, erweitern, ajuste, ajustar, cambiar, cambios, añadir, agregar, modifier,
  ajouter, adapter, modifications, modificare, aggiungere, modifiche`,
  'i',
)
const offersElsewhere =
  /(?:如果(?:您|你)?(?:需要|想|有)|需要我|请告诉我|希望(?:这|对)).{0,40}(?:修改|调整|补充|帮)|أخبرني|هل تريد|إذا كنت (?:تريد|ترغب)/

/** It offers to go on, and so speaks to whoever has asked, and not to who will read the document. */
const isOffer = (line: string) =>
  line.length < 400 &&
  !line.includes('\n') &&
  ((offers.test(line) && ofChanges.test(line)) || offersElsewhere.test(line))

const program = anyOf(
  `excel, spreadsheet, spreadsheets, google sheets, tabellenprogramm, tabellenkalkulation, tableur, hoja de cálculo, foglio di calcolo,
  planilha, folha de cálculo`,
  'i',
)
const puts = anyOf(
  `copy, paste, import, save, kopieren, kopiere, kopier, einfügen, füge, speichern, copie, copier, coller, colle, copiar, copia, pegar,
  pega, copiare, incollare, incolla, copie, colar, cole`,
  'i',
)
const putsElsewhere = /(?:复制|粘贴|导入).{0,20}(?:Excel|表格)/i

/** "You can copy this into Excel." below a table that becomes a workbook by itself. */
const tellsToPaste = (line: string) =>
  line.length < 250 && !line.includes('|') && ((program.test(line) && puts.test(line)) || putsElsewhere.test(line))

/**
 * The document in a reply. Models fence it, and talk to the user before and behind it, whatever they were told: none of that
 * may reach whoever the document is sent to.
 */
export function manuscriptIn(reply: string, isWorkbook = false): string {
  const whole = codeBlocks(reply).find(
    ({ tag, content }) => /^(?:markdown|md|text|txt)?$/i.test(tag) && content.length > reply.trim().length * 0.6,
  )
  // A rule stands alone, whatever is written right beside it.
  const paragraphs = (whole?.content ?? reply)
    .trim()
    .replace(/^(-{3,}|\*{3,})$/gm, '\n$1\n')
    .split(/\n\s*\n/)
  // "____" is a line to write on, as below a letter that is to be signed.
  const isRule = (text = '') => /^\s*(?:-{3,}|\*{3,})\s*$/.test(text)
  const [first = '', ...rest] = paragraphs
  const next = rest.find((text) => !isRule(text)) ?? ''
  const isTalk = !first.includes('\n') && /[:：.!。！]\**\s*$/.test(first) && /^\s*#{1,3} /.test(next)
  if (isTalk) paragraphs.shift()
  const isBeside = (text: string) => isRule(text) || isOffer(text) || (isWorkbook && tellsToPaste(text))
  while (paragraphs.length > 1 && isBeside(paragraphs.at(-1)!)) paragraphs.pop()
  while (isRule(paragraphs[0])) paragraphs.shift()
  return paragraphs.join('\n\n')
}
