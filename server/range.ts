interface Range {
  first: number
  last: number
}

/** The part of a file that a `Range` header asks for. Null when it asks for none, and the file goes out whole. */
export function readRange(header: string, size: number): Range | 'outside' | null {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (from === '' && Number(to) === 0) return null
  const first = from === '' ? Math.max(0, size - Number(to)) : Number(from)
  const last = from === '' || to === '' ? size - 1 : Number(to)
  return first > last || first >= size ? 'outside' : { first, last: Math.min(last, size - 1) }
}
