/** How Excel's functions are called where it speaks another language. A file has the English names alone. */
const names: Readonly<Record<string, string>> = {
  ...{ SUMME: 'SUM', SUMA: 'SUM', SOMME: 'SUM', SOMMA: 'SUM', SOMA: 'SUM' },
  ...{ MITTELWERT: 'AVERAGE', PROMEDIO: 'AVERAGE', MOYENNE: 'AVERAGE', MEDIA: 'AVERAGE', MÉDIA: 'AVERAGE' },
  ...{ WENN: 'IF', SI: 'IF', SE: 'IF' },
  ...{ ANZAHL: 'COUNT', CONTAR: 'COUNT', NB: 'COUNT', 'CONTA.NUMERI': 'COUNT', 'CONT.NÚM': 'COUNT' },
  ...{ ANZAHL2: 'COUNTA', CONTARA: 'COUNTA', NBVAL: 'COUNTA', 'CONTA.VALORI': 'COUNTA', 'CONT.VALORES': 'COUNTA' },
  ...{ RUNDEN: 'ROUND', REDONDEAR: 'ROUND', ARRONDI: 'ROUND', ARROTONDA: 'ROUND', ARRED: 'ROUND' },
  ...{ RMZ: 'PMT', PAGO: 'PMT', VPM: 'PMT', RATA: 'PMT', PGTO: 'PMT' },
  ...{ SUMMEWENN: 'SUMIF', 'SUMAR.SI': 'SUMIF', 'SOMME.SI': 'SUMIF', 'SOMMA.SE': 'SUMIF', SOMASE: 'SUMIF' },
  ...{ ZÄHLENWENN: 'COUNTIF', 'CONTAR.SI': 'COUNTIF', 'NB.SI': 'COUNTIF', 'CONTA.SE': 'COUNTIF', 'CONT.SE': 'COUNTIF' },
  ...{ SVERWEIS: 'VLOOKUP', BUSCARV: 'VLOOKUP', RECHERCHEV: 'VLOOKUP', 'CERCA.VERT': 'VLOOKUP', PROCV: 'VLOOKUP' },
  ...{ WENNFEHLER: 'IFERROR', 'SI.ERROR': 'IFERROR', SIERREUR: 'IFERROR', 'SE.ERRORE': 'IFERROR', SEERRO: 'IFERROR' },
  ...{ HEUTE: 'TODAY', HOY: 'TODAY', AUJOURDHUI: 'TODAY', OGGI: 'TODAY', HOJE: 'TODAY' },
  ...{ UND: 'AND', ET: 'AND', ODER: 'OR', OU: 'OR' },
}

/** Without this mark, Excel knows nothing of functions that are younger than its files. */
const younger = /(?<![\w.])(?=(?:CONCAT|DAYS|IFNA|IFS|MAXIFS|MINIFS|SWITCH|TEXTJOIN|XLOOKUP|XMATCH)\()/gi

/**
 * A formula as the file has it, whatever the language of Excel that its writer had in mind: "=SUMME(B2;B3)*0,19" too. A
 * comma between two digits parts what a function gets, or a number.
 */
export function formulaInFile(formula: string): string {
  const isForeign = formula.replace(/"[^"]*"|\{[^}]*\}/g, '').includes(';')
  /** Whether each bracket is that of a function. */
  const open: boolean[] = []
  const written = formula.replace(
    /"(?:[^"]|"")*"|'(?:[^']|'')*'|\{[^}]*\}|[\p{L}\d._]*\(|\)|(?<=\d),(?=\d)|;/gu,
    (piece) => {
      if (piece === ';') return ','
      if (piece === ',') return isForeign || !open.at(-1) ? '.' : piece
      if (piece === ')') open.pop()
      if (!piece.endsWith('(')) return piece
      const name = piece.slice(0, -1)
      open.push(name !== '')
      return `${names[name.toUpperCase()] ?? name}(`
    },
  )
  return written.replace(younger, '_xlfn.')
}

const downward = /"(?:[^"]|"")*"|(?<![\w!'$])(\$?([A-Z]{1,3})\$?(\d+)):(\$?([A-Z]{1,3})\$?)(\d+)(?!\d)/gi

/** A sum over the rows above often takes in the cell that it stands in, and would never come to an end. */
export function endingAbove(formula: string, column: string, row: number): string {
  return formula.replace(downward, (range, start = '', left = '', top = '', end = '', right = '', bottom = '') => {
    const isOwn = [left, right].every((letters) => letters.toUpperCase() === column)
    return isOwn && Number(top) < row && Number(bottom) === row ? `${start}:${end}${row - 1}` : range
  })
}
