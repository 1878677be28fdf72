const marks: Readonly<Record<string, readonly [string, string]>> = {
  de: ['„', '“'],
  es: ['«', '»'],
  fr: ['« ', ' »'],
  it: ['«', '»'],
  pt: ['“', '”'],
  zh: ['“', '”'],
  ja: ['「', '」'],
  ko: ['“', '”'],
  pl: ['„', '”'],
}

/** A title as that language sets it apart. */
export function inQuotes(text: string, tongue: string): string {
  const [before, after] = marks[tongue] ?? ['"', '"']
  return `${before}${text}${after}`
}
