import { SaxesParser } from 'saxes'

export interface XmlListener {
  /** Names come as they are written, with what stands before their colon. */
  open(name: string, attributes: Readonly<Record<string, string>>): void
  text(text: string): void
  close(name: string): void
}

/** Reads an XML file as it comes, so that a large one never stands in memory as a tree. Throws where it is broken. */
export function readXml(pieces: Iterable<Uint8Array>, { open, text, close }: XmlListener): void {
  const parser = new SaxesParser()
  parser.on('opentag', ({ name, attributes }) => open(name, attributes as Record<string, string>))
  parser.on('text', text)
  parser.on('cdata', text)
  parser.on('closetag', ({ name }) => close(name))
  const decoder = new TextDecoder()
  for (const piece of pieces) parser.write(decoder.decode(piece, { stream: true }))
  parser.write(decoder.decode()).close()
}

/** "x:row" and "row" are the same in most files. */
export function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}

/** Whether an attribute of an Office file turns something off. */
export const isOff = (value = ''): boolean => /^(?:0|false|off)$/.test(value)

/** For small files: each element with a certain name, without what is inside. */
export function elementsOf(pieces: Iterable<Uint8Array>, wanted: string): Readonly<Record<string, string>>[] {
  const found: Readonly<Record<string, string>>[] = []
  readXml(pieces, {
    open: (name, attributes) => void (localName(name) === wanted && found.push(attributes)),
    text: () => {},
    close: () => {},
  })
  return found
}
