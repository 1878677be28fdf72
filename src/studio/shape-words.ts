import { numberWords } from '#rules/records/amounts'

/** What follows a word such as "wide" where it tells the shape: "a wide river" is in the picture. */
const media =
  '(?:wallpapers?|pictures?|images?|photos?|formats?|banners?|backgrounds?|videos?|bild|bilder|foto|fotos|imagen|imagem|immagine|version)'
const alone = `(?=\\s+${media}(?!\\p{L})|\\s+(?:please|pls|bitte|por favor|s'il|now)(?!\\p{L})|\\s*(?:[,.;!?]|$))`
const words = (text: string) => new RegExp(`(?<!\\p{L})(?:${text})`, 'iu')

/** In this order: a wallpaper for a phone stands upright. */
const shapes: readonly [words: RegExp, ratio: string][] = [
  [
    words(
      `for (?:my|a|the|your) (?:phone|mobile)|phone (?:wallpaper|background|screen)|in portrait${alone}|portrait (?:format|mode|orientation)|upright${alone}|taller${alone}|vertical${alone}|(?:im )?hochformat|fürs? (?:(?:mein|das) )?handy|handy-?hintergrund|hochkant|formato (?:retrato|vertical)|format portrait|formato (?:ritratto|verticale)|para (?:el|mi) (?:móvil|celular)|para (?:o |meu )?(?:celular|telemóvel)|pour (?:mon |le )?(?:téléphone|portable)|per il (?:telefono|cellulare)|en vertical|verticale?${alone}`,
    ),
    '9:16',
  ],
  [/竖[版屏]?|手机(?:壁纸|屏)/u, '9:16'],
  [
    words(
      `wide(?:r|screen)?${alone}|landscape (?:format|mode|orientation)|in landscape${alone}|desktop (?:wallpaper|background)|wallpaper|panorama${alone}|querformat|breit(?:er|es|bild)?${alone}|horizontale?${alone}|apaisad[oa]|más anch[oa]|format paysage|formato paisa(?:gem|je)|plus large|più largo|mais larg[oa]|orizzontale${alone}`,
    ),
    '16:9',
  ],
  [/横[版屏]|宽屏|桌面壁纸/u, '16:9'],
  [
    words(
      `square${alone}|quadratisch(?:e[sn]?)?${alone}|cuadrad[oa]${alone}|carrée?${alone}|quadrat[oa]${alone}|quadrad[oa]${alone}`,
    ),
    '1:1',
  ],
  [/正方形|方形/u, '1:1'],
]

const many =
  '(?:pictures|images|photos|drawings|videos|bilder|fotos|zeichnungen|imágenes|dibujos|dessins|immagini|foto|disegni|imagens|desenhos)'
const numbers = [...numberWords]
  .flatMap(([name, value]) => (value >= 2 && Number.isInteger(value) ? name : []))
  .join('|')
/** Of "a collage of 3 photos" there is one. */
const several = new RegExp(
  `(?<![\\p{L}\\p{N}.,:])(?<!(?:of|from|with|aus|von|mit|de|con|avec|di|da|com) )(\\d{1,2}|${numbers}) (?:\\p{L}+ )?${many}(?: (?:of|von|de|di) | d['’])?|([二两兩三四2-4])[张幅]`,
  'iu',
)

/** "Four pictures of a fox": how many, and what each shows. */
export function severalIn(text: string): { count: number; each: string } {
  const [whole = '', written, han] = several.exec(text) ?? []
  const number = written ?? han ?? ''
  return { count: Number(number) || (numberWords.get(number.toLowerCase()) ?? 1), each: text.replace(whole, '').trim() }
}

/** The shape that a message wants a picture to have: "16:9", "wide", "for my phone". Empty where it says nothing of it. */
export function shapeIn(text: string): string {
  const [, across, down] = /(?<![\d:.])(\d{1,2}) ?[:：] ?(\d{1,2})(?![\d:])(?! ?(?:am|pm|uhr|h)\b)/i.exec(text) ?? []
  return across ? `${across}:${down}` : (shapes.find(([one]) => one.test(text))?.[1] ?? '')
}
