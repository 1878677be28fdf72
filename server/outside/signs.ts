/** Signs that pages write by name, those of markup aside. */
const named: Readonly<Record<string, string>> = {
  ...{ ndash: '–', mdash: '—', hellip: '…', lsquo: '‘', rsquo: '’', ldquo: '“', rdquo: '”', laquo: '«', raquo: '»' },
  ...{ sbquo: '‚', bdquo: '„', euro: '€', pound: '£', yen: '¥', cent: '¢', copy: '©', reg: '®', trade: '™', deg: '°' },
  ...{ middot: '·', bull: '•', times: '×', divide: '÷', plusmn: '±', frac12: '½', sup2: '²', sup3: '³', shy: '' },
  ...{ ensp: ' ', emsp: ' ', thinsp: ' ', zwnj: '', zwj: '', iexcl: '¡', iquest: '¿', szlig: 'ß', oslash: 'ø' },
  ...{ Oslash: 'Ø', aelig: 'æ', AElig: 'Æ', oelig: 'œ', OElig: 'Œ', eth: 'ð', thorn: 'þ', sect: '§', para: '¶' },
}
/**
 * Combining marks, which follow their letter. A name such as `eacute` is split into its first
 * letter and the rest, and the rest is looked up here.
 */
const accents: Readonly<Record<string, string>> = {
  ...{ acute: '\u0301', grave: '\u0300', circ: '\u0302', uml: '\u0308', tilde: '\u0303', ring: '\u030a' },
  ...{ cedil: '\u0327', caron: '\u030c' },
}
/**
 * The code points of `"`, `&`, `'`, `<` and `>`: `&#60;` stays as written, or text would turn into
 * a tag.
 */
const ofMarkup = [34, 38, 39, 60, 62]

/** "caf&eacute; &#8211; bar" as "café – bar". What would become a tag, or end one, stays as it is written. */
export function withPlainSigns(html: string): string {
  return html.replace(
    /&(?:#(\d{1,7})|#[xX]([\da-fA-F]{1,6})|([a-zA-Z][a-z\d]{1,7}));/g,
    (whole, decimal, hex, name) => {
      if (name) return named[name] ?? accented(name) ?? whole
      // `&#8211;` and `&#x2013;` both give 8211.
      const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
      // Seven digits can go past 0x10ffff, where `fromCodePoint` throws, and half a surrogate pair
      // is no sign by itself.
      const isSign = code > 31 && code <= 0x10ffff && !ofMarkup.includes(code) && (code < 0xd800 || code > 0xdfff)
      return isSign ? String.fromCodePoint(code) : whole
    },
  )
}

/**
 * `eacute` gives `e` and U+0301, which NFC joins into one `é`. An unknown ending gives undefined,
 * and the caller keeps the text.
 */
function accented(name: string): string | undefined {
  const accent = accents[name.slice(1)]
  return accent && `${name[0]}${accent}`.normalize('NFC')
}
