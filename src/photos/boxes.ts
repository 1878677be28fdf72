// A film is boxes within boxes: each has its length and its kind, and then what it holds.

/** From where to where it holds something. */
export interface Box {
  kind: string
  from: number
  to: number
}

export const letters = (bytes: Uint8Array, from: number, to: number): string =>
  String.fromCharCode(...bytes.subarray(from, to))

export function boxesIn(view: DataView, from: number, to: number): Box[] {
  const boxes: Box[] = []
  for (let at = from; at + 8 <= to; ) {
    const short = view.getUint32(at)
    const [head, size] = short === 1 ? [16, Number(view.getBigUint64(at + 8))] : [8, short || to - at]
    if (size < head) break
    const end = Math.min(to, at + size)
    boxes.push({ kind: wordIn(view, at + 4), from: at + head, to: end })
    at = end
  }
  return boxes
}

export const wordIn = (view: DataView, at: number): string =>
  String.fromCharCode(...[0, 1, 2, 3].map((place) => view.getUint8(at + place)))
