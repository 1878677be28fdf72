/** What is said of the figures in an answer, in the languages in which the frame around it speaks. */
export interface FigureNotes {
  /**
   * A whole sentence with its own full stop, and a plain string because it has no figure to put
   * in.
   */
  match: string
  /**
   * `faults` goes into the middle of a sentence, and each language adds its own punctuation after
   * it. The text passed in should therefore have no closing stop, or there would be two.
   */
  wrong: (faults: string) => string
  /** `right` is what the sum comes to. */
  sum: (written: string, right: string) => string
  /**
   * Like `sum` and `total`, this gives a fragment without a closing stop, so it can stand inside
   * what `wrong` builds.
   */
  nowhere: (written: string) => string
  /**
   * `totals` is one string, already joined by the caller, and lands between brackets as it is.
   */
  total: (written: string, totals: string) => string
}

/**
 * Kept out of `notes` because it is also the fallback for a tongue with no entry there.
 */
const english: FigureNotes = {
  match: 'Checked against the file: the figures match.',
  wrong: (faults) => `Check against the file: ${faults} — please recheck.`,
  // Both figures are strings and go in unchanged, so number format is up to the caller: '1,200'
  // and '1,250' give "1,200 (the file's figures give 1,250)".
  sum: (written, right) => `${written} (the file's figures give ${right})`,
  nowhere: (written) => `${written} stands neither in the file nor among its sums`,
  total: (written, totals) => `total ${written} does not match any column total computed from the file (${totals})`,
}

/**
 * Each entry must be a full `FigureNotes`, so a new member there has to be written in every
 * language before this type-checks.
 */
const notes: Readonly<Record<string, FigureNotes>> = {
  de: {
    match: 'Mit der Datei verglichen: Die Zahlen stimmen.',
    wrong: (faults) => `Beim Vergleich mit der Datei fällt auf: ${faults}. Bitte prüf das noch einmal.`,
    sum: (written, right) => `${written} (mit den Zahlen der Datei sind es ${right})`,
    nowhere: (written) => `${written} steht weder in der Datei noch unter ihren Summen`,
    total: (written, totals) => `${written} ist die Summe keiner Spalte der Datei (${totals})`,
  },
  es: {
    match: 'Comparado con el archivo: las cifras coinciden.',
    wrong: (faults) => `Al comparar con el archivo: ${faults}. Compruébalo, por favor.`,
    sum: (written, right) => `${written} (con las cifras del archivo son ${right})`,
    nowhere: (written) => `${written} no está en el archivo ni entre sus sumas`,
    total: (written, totals) => `${written} no es la suma de ninguna columna del archivo (${totals})`,
  },
  fr: {
    match: 'Comparé avec le fichier : les chiffres correspondent.',
    wrong: (faults) => `En comparant avec le fichier : ${faults}. Merci de vérifier.`,
    sum: (written, right) => `${written} (avec les chiffres du fichier, cela fait ${right})`,
    nowhere: (written) => `${written} ne figure ni dans le fichier ni parmi ses sommes`,
    total: (written, totals) => `${written} n'est la somme d'aucune colonne du fichier (${totals})`,
  },
  it: {
    match: 'Confrontato con il file: le cifre corrispondono.',
    wrong: (faults) => `Dal confronto con il file: ${faults}. Ricontrolla, per favore.`,
    sum: (written, right) => `${written} (con le cifre del file fa ${right})`,
    nowhere: (written) => `${written} non si trova nel file né tra le sue somme`,
    total: (written, totals) => `${written} non è la somma di nessuna colonna del file (${totals})`,
  },
  pt: {
    match: 'Comparado com o arquivo: os números conferem.',
    wrong: (faults) => `Na comparação com o arquivo: ${faults}. Confira, por favor.`,
    sum: (written, right) => `${written} (com os números do arquivo, dá ${right})`,
    nowhere: (written) => `${written} não está no arquivo nem entre as suas somas`,
    total: (written, totals) => `${written} não é a soma de nenhuma coluna do arquivo (${totals})`,
  },
  zh: {
    match: '已与文件核对：数字一致。',
    // Full-width punctuation brings its own spacing, so no blanks stand around `faults`.
    wrong: (faults) => `与文件核对后发现：${faults}。请再检查一下。`,
    sum: (written, right) => `${written}（按文件中的数字应为 ${right}）`,
    nowhere: (written) => `${written} 既不在文件中，也不在其合计中`,
    total: (written, totals) => `${written} 与文件中任何一列的合计都不符（${totals}）`,
  },
}

/**
 * The key must match exactly: 'de' finds German, while 'de-AT' or 'DE' gets English, as does 'en',
 * which has no entry.
 */
export const figureNotesIn = (tongue: string): FigureNotes => notes[tongue] ?? english
