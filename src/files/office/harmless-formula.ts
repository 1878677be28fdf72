/** What a table or a mail says may have led a model to a formula that sends the table away when it is opened. */
export function isHarmless(formula: string): boolean {
  const bare = formula.replace(/"(?:[^"]|"")*"/g, '""')
  return !/\||\[|\b(?:WEBSERVICE|FILTERXML|HYPERLINK|IMAGE|IMPORT\w*|DDE\w*|CALL|EXEC|REGISTER(?:\.ID)?|RTD)\s*\(/i.test(
    bare,
  )
}
