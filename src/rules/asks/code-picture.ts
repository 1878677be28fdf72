import { oneLine, textOf } from '#rules/text'

/** "This code", "dieser Tabelle": it says nothing of what stands there. */
const pointer =
  /(?:(?:this|that|these|those|diese[mnrs]?|est[aeo]s?|dest[ae]s?|cet?|cette|quest[aeio])(?:\s+[\p{L}\p{N}#+-]+)?|it)(?![\p{L}\p{N}])|这[段个张]?(?:代码|表格?|图)?/u
    .source
const whose =
  /the|this|these|my|following|de[mnr]|das|diese[mnrs]?|meine?[mnrs]?|folgende[mnrs]?|el|la|mi|este|siguiente|le|mon|ma|ce|cette|il|lo|mio|questo|o|meu|esse/u
    .source
const code =
  /code|snippet|script|function|program|table|diagram|skript|funktion|programm|tabelle|diagramm|código|función|programa|tabla|diagrama|fonction|programme|tableau|diagramme|codice|funzione|tabella|função|tabela/u
    .source
/** In what it is written, or where it stands. */
const kind =
  /python|javascript|typescript|[jt]s|html|css|java|c|c\+\+|c#|go|rust|ruby|php|bash|shell|sql|json|yaml|below|above|here|unten|oben|hier|(?:de )?abajo|(?:de )?arriba|siguiente|suivant|ci-dessous|ci-dessus|seguente|sotto|sopra|seguinte|abaixo|acima/u
    .source
const kinds = `(?:${kind})(?![\\p{L}\\p{N}])`
/** "In this file", "aus add.js" */
const inFile =
  /(?:in|from|of|aus|von|de|del|dans|en|di|do|no) (?:(?:the|this|my|attached|der|dieser|meiner|angehängten|el|este|le|ce|il|questo|o|este) )*(?:file|attachment|datei|archivo|fichier|arquivo|[\w-]+\.\w{1,5})/u
    .source
const namedCode = `(?:(?:${whose}) )+(?:${kinds} )*(?:${code})(?: ${kinds}| ${inFile})*(?![\\p{L}\\p{N}])`
const elsewhere = `(?:${namedCode}|${pointer})`

const onlyPoints = new RegExp(`^\\s*${elsewhere}\\s*(?:$|[:：\\n])`, 'iu')

/** Whether what a picture is to show stands somewhere else, in the message or before it. */
export const isPointer = (what: string): boolean => onlyPoints.test(what)

const begs = /(?:please|bitte|por favor|per favore|s['’]il te plaît)/u.source
const asks =
  /(?:(?:can|could) you|kannst du|puedes|peux-tu|puoi|pode) |(?:i (?:want|need)|i(?:'d| would) like|ich (?:möchte|brauche|hätte gern)|quiero|je (?:veux|voudrais)|voglio|vorrei|quero) /u
    .source
const makes =
  /(?:make|draw|create|render|generate|give|show|turn|convert|export|share|zeichne|zeige?|mache?|erstelle?|verwandle|haz|hazme|crea|convierte|muestra|fais|crée|transforme|montre|fai|trasforma|converti|mostra|faça|faz|crie|converta)(?: (?:me|mir|moi))? /u
    .source
const picture = /(?:image|picture|png|screenshot|bild|imagen|immagine|imagem)/u.source
const nice = /(?:nice|pretty|beautiful|schönes|hübsches) /u.source
const one = /(?:an?|eine?|una?|une|uma?|un['’])/u.source
const from = /of|from|out of|aus|von|de|di|a partir de|à partir de/u.source

const order = (words: string) =>
  new RegExp(`^(?:${begs} )?(?:${asks})?(?:${makes})?${words}(?:,? ${begs})?[ :.!?]*$`, 'iu')
const orders = [
  order(`${one} ?(?:${nice})?${picture} (?:(?:${from}) )?${elsewhere}`),
  order(`(?:${elsewhere}|${code})(?:,? ${begs})? (?:as|into|in|als|como|en|em) (?:${one} ?)?(?:${nice})?${picture}`),
  // "Mach aus dem Code ein Bild"
  order(`(?:${from}) ${elsewhere} ${one} (?:${nice})?${picture}`),
  /^(?:请)?[把将]?(?:这[段个]?|以下|下面的?)代码.{0,6}(?:图片|图像|截图)[。！]?$/u,
]

/** Each of these names one. To get them ready takes a while, which a message without it shouldn't wait for. */
const namesPicture = new RegExp(`${picture}|图片|图像|截图`, 'iu')

/** "Turn that code into an image" */
export const ordersPictureOfCode = (own: string): boolean =>
  namesPicture.test(own) && orders.some((form) => form.test(oneLine(own)))

/** Code in a fence, if an order to make a picture of it stands around it. A diagram is drawn by what it says. */
export function codePicture(text: string, own: string): string | null {
  const [, tag = '', code = ''] = /```([^\n`]*)\n([\s\S]*?)```/.exec(textOf(text)) ?? []
  if (!code.trim() || tag.trim() === 'mermaid') return null
  return ordersPictureOfCode(own) ? code : null
}
