/*
 * Turns cell names such as "B5" into columns and rows that count from 0, and back.
 */
import { lettersOf } from '#files/office/letters'

export const colToLetter116: (column: number) => string = lettersOf

/**
 * Takes capitals only: "AB" is 1 * 26 + 2 - 1 = 27.
 */
export function letterToCol116(letters: string): number {
  return [...letters].reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

/**
 * "$b$5" gives column 1 and row 4, a range null.
 */
export function parseCellRef116(reference: string): { col: number; row: number } | null {
  const [, letters, digits] = /^\$?([a-z]+)\$?(\d+)$/i.exec(reference) ?? []
  return letters && digits ? { col: letterToCol116(letters.toUpperCase()), row: Number(digits) - 1 } : null
}

export function cellRef116(column: number, row: number): string {
  return `${colToLetter116(column)}${row + 1}`
}
