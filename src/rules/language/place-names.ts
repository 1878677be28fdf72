/*
 * Decides whether a hint written behind a town fits the place that was found. Hint and names are
 * folded alike, then codes are compared whole, and only a longer hint or one in another script is
 * looked for inside the names.
 */
import { listed } from '#rules/phrases'
import { safely, withoutAccents } from '#rules/text'

interface Known {
  name: string
  region: string
  country: string
  countryCode: string
}

/** By the letters that stand behind a town: "Austin, TX". */
const regions: Readonly<Record<string, string>> = Object.fromEntries(
  listed(
    `AL Alabama, AK Alaska, AZ Arizona, AR Arkansas, CA California, CO Colorado, CT Connecticut, DE Delaware, FL Florida,
    GA Georgia, HI Hawaii, ID Idaho, IL Illinois, IN Indiana, IA Iowa, KS Kansas, KY Kentucky, LA Louisiana, ME Maine,
    MD Maryland, MA Massachusetts, MI Michigan, MN Minnesota, MS Mississippi, MO Missouri, MT Montana, NE Nebraska,
    NV Nevada, NH New Hampshire, NJ New Jersey, NM New Mexico, NY New York, NC North Carolina, ND North Dakota, OH Ohio,
    OK Oklahoma, OR Oregon, PA Pennsylvania, RI Rhode Island, SC South Carolina, SD South Dakota, TN Tennessee, TX Texas,
    UT Utah, VT Vermont, VA Virginia, WA Washington, WV West Virginia, WI Wisconsin, WY Wyoming, DC District of Columbia,
    AB Alberta, BC British Columbia, MB Manitoba, NB New Brunswick, NL Newfoundland and Labrador, NS Nova Scotia,
    ON Ontario, PE Prince Edward Island, QC Quebec, SK Saskatchewan, NSW New South Wales, QLD Queensland, VIC Victoria`,
  ).map((row) => [row.slice(0, row.indexOf(' ')).toLowerCase(), folded(row.slice(row.indexOf(' ') + 1))]),
)
/**
 * Letters people write that differ from the country's code. The keys are lower case and without
 * dots, as the hint is by then.
 */
const countries: Readonly<Record<string, string>> = { uk: 'gb', usa: 'us', uae: 'ae' }
const tongues = ['en', 'de', 'es', 'fr', 'it', 'pt', 'zh', 'ja', 'ko']

/**
 * Has to stay a function declaration: the table of regions above calls it while the module loads,
 * before this line is reached.
 */
function folded(text: string): string {
  return withoutAccents(text).toLowerCase()
}

/** Whether a place lies in what somebody has written behind its name: "TX", "UK", "Österreich". */
export function isPartOf({ name, region, country, countryCode }: Known, hint: string): boolean {
  const said = folded(hint).replaceAll('.', '')
  const code = countryCode.toLowerCase()
  // Letters may fit in two ways: "CA" agrees with a place in Canada by its country code, and with
  // one in California by its region.
  if (code === (countries[said] ?? said) || (regions[said] && regions[said] === folded(region))) return true
  // "OR" also stands in "Portland", and "IN" in "Virginia".
  if (/^[a-z]{1,3}$/.test(said)) return false
  // An ill-formed country code makes Intl throw, and then an empty name stands in, which holds no
  // hint that has letters.
  const inOthers = tongues.map((tongue) =>
    safely(() => new Intl.DisplayNames([tongue], { type: 'region' }).of(countryCode) ?? '', ''),
  )
  return [`${name}, ${region}, ${country}`, ...inOthers].some((known) => folded(known).includes(said))
}
