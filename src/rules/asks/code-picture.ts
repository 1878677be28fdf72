import { oneLine, textOf } from '#rules/text'

const pictureOfCode =
  /^(?:please\s+|bitte\s+|por favor\s+)?(?:can you\s+|kannst du\s+|puedes\s+)?(?:draw|show|make|turn|render|give me|convert|zeichne|mach|mache|zeig|convierte|muestra|haz)\s+(?:mir\s+)?(?:this|the|my|it|diesen|den|das|este|esto|el)?(?:\s*(?:code|snippet|código))?\s*(?:as|into|in|als|como|en)\s+(?:an?\s+|ein\s+|una\s+)?(?:image|picture|png|bild|imagen)[\s:.!?]*$/i

/** Code in a fence, if an order to make a picture of it stands around it. */
export function codePicture(text: string, own: string): string | null {
  const [, code = ''] = /```[^\n`]*\n([\s\S]*?)```/.exec(textOf(text)) ?? []
  return code.trim() && pictureOfCode.test(oneLine(own)) ? code : null
}
