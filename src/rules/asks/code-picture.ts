import { oneLine, textOf } from '#rules/text'

const pictureOfCode =
  /^(?:please\s+|bitte\s+|por favor\s+)?(?:can you\s+|kannst du\s+|puedes\s+)?(?:draw|show|make|turn|render|give me|convert|zeichne|mach|mache|zeig|convierte|muestra|haz)\s+(?:mir\s+)?(?:this|the|my|it|diesen|den|das|este|esto|el)?(?:\s*(?:code|snippet|código))?\s*(?:as|into|in|als|como|en)\s+(?:an?\s+|ein\s+|una\s+)?(?:image|picture|png|bild|imagen)[\s:.!?]*$/i

/** "This code", "dieser Tabelle": it says nothing of what stands there. */
const pointer =
  /(?:(?:this|that|these|those|diese[mnrs]?|est[aeo]s?|dest[ae]s?|cet?|cette|quest[aeio])(?:\s+[\p{L}\p{N}#+-]+)?|it)(?![\p{L}\p{N}])|这[段个张]?(?:代码|表格?|图)?/u
    .source
const onlyPoints = new RegExp(`^\\s*(?:${pointer})\\s*(?:$|[:：\\n])`, 'iu')

/** Whether what a picture is to show stands somewhere else, in the message or before it. */
export const isPointer = (what: string): boolean => onlyPoints.test(what)

const ownCode = /(?:the|my|de[mnr]|das|meine[mnr]?|el|mi|le|mon|il|mio|o|meu) (?:code|snippet|script|código|codice)/u
  .source
const pictureOf = new RegExp(
  `^(?:(?:please|bitte|por favor|can you|could you|kannst du|puedes|peux-tu) )*(?:make|draw|create|render|generate|give|show|zeichne|mache?|erstelle?|haz|hazme|crea|fais|crée|fai|faça|faz|crie) (?:(?:me|mir|moi) )?(?:an?|eine?|una?|une|uma?)[ '’](?:image|picture|png|bild|imagen|immagine|imagem) (?:(?:of|from|out of|aus|von|de|di|a partir de|à partir de) )?(?:${pointer}|${ownCode})(?:,? (?:please|bitte|por favor))?[ :.!?]*$`,
  'iu',
)

/** Code in a fence, if an order to make a picture of it stands around it. A diagram is drawn by what it says. */
export function codePicture(text: string, own: string): string | null {
  const [, tag = '', code = ''] = /```([^\n`]*)\n([\s\S]*?)```/.exec(textOf(text)) ?? []
  const order = oneLine(own)
  const isMeant = pictureOfCode.test(order) || pictureOf.test(order)
  return code.trim() && isMeant && tag.trim() !== 'mermaid' ? code : null
}
