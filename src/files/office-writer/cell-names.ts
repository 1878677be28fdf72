/** 0 is "A", 26 is "AA". */
export function colToLetter116(column: number): string {
  let letters = ''
  // No letter stands for zero, hence the 1 taken off in each round: 27 gives "A" and leaves 1,
  // which gives the other "A".
  for (let rest = column + 1; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters
  }
  return letters
}

/**
 * Takes capitals only. "AA" gives 1 * 26 + 1 - 1 = 26.
 */
export function letterToCol116(letters: string): number {
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

export function parseCellRef116(reference: string): { col: number; row: number } | null {
  const [, letters, digits] = /^\$?([a-z]+)\$?(\d+)$/i.exec(reference) ?? []
  return letters && digits ? { col: letterToCol116(letters.toUpperCase()), row: Number(digits) - 1 } : null
}

export function cellRef116(column: number, row: number): string {
  return `${colToLetter116(column)}${row + 1}`
}
