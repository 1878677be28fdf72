/** "1.5 KB"; empty for an unknown size. */
export function fmtBytes(size?: number | null): string {
  if (typeof size !== 'number' || Number.isNaN(size)) return ''
  const [kilobyte, megabyte] = [1024, 1024 * 1024]
  if (size < kilobyte) return `${size} B`
  // Below ten kilobytes one decimal is kept: 2560 gives "2.5 KB", while 20480 gives "20 KB".
  if (size < megabyte) return `${(size / kilobyte).toFixed(size < 10 * kilobyte ? 1 : 0)} KB`
  return `${(size / megabyte).toFixed(2)} MB`
}
