import { escapePattern } from '#rules/phrases'

/** "On the 5th of last month", "am 5. letzten Monats", "上个月5号": its day, by what that month is called. "Spent 20 last month" tells none. */
export function dayOfMonth(names: readonly string[]): RegExp {
  const month = `(?:${[...new Set(names)].map((name) => escapePattern(name.replace(/^(?:el|le|il|o) /, ''))).join('|')})`
  const number = '(\\d{1,2})'
  return new RegExp(
    [
      `(?<![\\d\\p{L}])(?:(?:on|the|am) ){0,2}${number}(?:st|nd|rd|th|[.]) (?:of )?${month}(?!\\p{L})`,
      `(?<!\\p{L})(?:el|le|il|o|no|dia|día|de|den|dnia) ${number}(?:er|º|:?e|[sd]t?e)? (?:(?:del?|du|do|di|van|i) )?${month}(?!\\p{L})`,
      `${month}[的の]?(?: (?:on )?the)? ?${number}(?:st|nd|rd|th|[号號日일])|${month} am ${number}\\.`,
      `(?<![\\d,.])${number} (?:zeszłego|ubiegłego) miesiąca`,
    ].join('|'),
    'iu',
  )
}
