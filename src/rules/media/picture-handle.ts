/** A picture by the name of its bytes, for texts that can't hold it. Providers are told the very same. */
export function imageHandleText(id: unknown, width: unknown, height: unknown): string {
  return named('image', id, width, height)
}

function named(kind: string, id: unknown, width: unknown, height: unknown): string {
  return `[${kind}: ${String(id ?? '').trim() || 'image'} ${side(width)}x${side(height)}]`
}

function side(length: unknown): number {
  return Math.max(0, Math.floor(Number(length) || 0))
}
