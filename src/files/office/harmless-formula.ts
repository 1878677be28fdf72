import { formulaInFile } from '#files/office/formula-names'
import { listed } from '#rules/phrases'

/** They work with what stands in the table, and ask nobody. */
const working = new Set(
  listed(
    `ABS, ACCRINT, ACCRINTM, ACOS, ACOSH, ACOT, ACOTH, ADDRESS, AGGREGATE, AND, ARABIC, AREAS, ARRAYFORMULA, ARRAYTOTEXT, ASIN, ASINH,
    ATAN, ATAN2, ATANH, AVEDEV, AVERAGE, AVERAGEA, AVERAGEIF, AVERAGEIFS, BASE, BETA.DIST, BETA.INV, BIN2DEC, BIN2HEX, BIN2OCT,
    BINOM.DIST, BINOM.INV, BINOMDIST, BITAND, BITLSHIFT, BITOR, BITRSHIFT, BITXOR, BYCOL, BYROW, CEILING, CEILING.MATH,
    CEILING.PRECISE, CELL, CHAR, CHIDIST, CHIINV, CHISQ.DIST, CHISQ.DIST.RT, CHISQ.INV, CHISQ.INV.RT, CHISQ.TEST, CHITEST, CHOOSE,
    CHOOSECOLS, CHOOSEROWS, CLEAN, CODE, COLUMN, COLUMNS, COMBIN, COMBINA, COMPLEX, CONCAT, CONCATENATE, CONFIDENCE,
    CONFIDENCE.NORM, CONFIDENCE.T, CONVERT, CORREL, COS, COSH, COT, COTH, COUNT, COUNTA, COUNTBLANK, COUNTIF, COUNTIFS, COUNTUNIQUE,
    COUPDAYBS, COUPDAYS, COUPDAYSNC, COUPNCD, COUPNUM, COUPPCD, COVAR, COVARIANCE.P, COVARIANCE.S, CSC, CUMIPMT, CUMPRINC, DATE,
    DATEDIF, DATEVALUE, DAY, DAYS, DAYS360, DB, DDB, DEC2BIN, DEC2HEX, DEC2OCT, DECIMAL, DEGREES, DELTA, DEVSQ, DISC, DOLLAR,
    DOLLARDE, DOLLARFR, DROP, DURATION, EDATE, EFFECT, EOMONTH, ERF, ERFC, ERROR.TYPE, EVEN, EXACT, EXP, EXPAND, EXPON.DIST, F.DIST,
    F.INV, F.TEST, FACT, FACTDOUBLE, FALSE, FILTER, FIND, FINDB, FISHER, FISHERINV, FIXED, FLATTEN, FLOOR, FLOOR.MATH, FLOOR.PRECISE,
    FORECAST, FORECAST.ETS, FORECAST.LINEAR, FORMULATEXT, FREQUENCY, FV, FVSCHEDULE, GAMMA, GAMMA.DIST, GAMMALN, GCD, GEOMEAN,
    GESTEP, GETPIVOTDATA, GROUPBY, GROWTH, HARMEAN, HEX2BIN, HEX2DEC, HEX2OCT, HLOOKUP, HOUR, HSTACK, HYPGEOM.DIST, IF, IFERROR, IFNA,
    IFS, INDEX, INDIRECT, INT, INTERCEPT, INTRATE, IPMT, IRR, ISBLANK, ISDATE, ISEMAIL, ISERR, ISERROR, ISEVEN, ISFORMULA, ISLOGICAL,
    ISNA, ISNONTEXT, ISNUMBER, ISO.CEILING, ISODD, ISOWEEKNUM, ISPMT, ISREF, ISTEXT, ISURL, JOIN, KURT, LAMBDA, LARGE, LCM, LEFT, LEN,
    LET, LINEST, LN, LOG, LOG10, LOGEST, LOGNORM.DIST, LOGNORM.INV, LOOKUP, LOWER, MAKEARRAY, MAP, MATCH, MAX, MAXA, MAXIFS, MDETERM,
    MDURATION, MEDIAN, MID, MIN, MINA, MINIFS, MINUTE, MINVERSE, MIRR, MMULT, MOD, MODE, MODE.MULT, MODE.SNGL, MONTH, MROUND,
    MULTINOMIAL, MUNIT, N, NA, NEGBINOM.DIST, NETWORKDAYS, NETWORKDAYS.INTL, NOMINAL, NORM.DIST, NORM.INV, NORM.S.DIST, NORM.S.INV,
    NORMDIST, NORMINV, NORMSDIST, NORMSINV, NOT, NOW, NPER, NPV, NUMBERVALUE, OCT2BIN, OCT2DEC, OCT2HEX, ODD, OFFSET, OR, PDURATION,
    PEARSON, PERCENTILE, PERCENTILE.EXC, PERCENTILE.INC, PERCENTRANK, PERCENTRANK.EXC, PERCENTRANK.INC, PERMUT, PERMUTATIONA, PI,
    PIVOTBY, PMT, POISSON, POISSON.DIST, POWER, PPMT, PRICE, PRICEDISC, PRICEMAT, PROB, PRODUCT, PROPER, PV, QUARTILE, QUARTILE.EXC,
    QUARTILE.INC, QUERY, QUOTIENT, RADIANS, RAND, RANDARRAY, RANDBETWEEN, RANK, RANK.AVG, RANK.EQ, RATE, RECEIVED, REDUCE,
    REGEXEXTRACT, REGEXMATCH, REGEXREPLACE, REPLACE, REPT, RIGHT, ROMAN, ROUND, ROUNDDOWN, ROUNDUP, ROW, ROWS, RRI, RSQ, SCAN, SEARCH,
    SEC, SECOND, SEQUENCE, SERIESSUM, SHEET, SHEETS, SIGN, SIN, SINH, SKEW, SLN, SLOPE, SMALL, SORT, SORTBY, SORTN, SPARKLINE, SPLIT,
    SQRT, SQRTPI, STANDARDIZE, STDEV, STDEV.P, STDEV.S, STDEVA, STDEVP, STDEVPA, STEYX, SUBSTITUTE, SUBTOTAL, SUM, SUMIF, SUMIFS,
    SUMPRODUCT, SUMSQ, SUMX2MY2, SUMX2PY2, SUMXMY2, SWITCH, SYD, T, T.DIST, T.DIST.2T, T.INV, T.INV.2T, T.TEST, TAKE, TAN, TANH,
    TBILLEQ, TBILLPRICE, TBILLYIELD, TDIST, TEXT, TEXTAFTER, TEXTBEFORE, TEXTJOIN, TEXTSPLIT, TIME, TIMEVALUE, TINV, TOCOL, TODAY,
    TOROW, TRANSPOSE, TREND, TRIM, TRIMMEAN, TRIMRANGE, TRUE, TRUNC, TTEST, TYPE, UNICHAR, UNICODE, UNIQUE, UPPER, VALUE, VALUETOTEXT,
    VAR, VAR.P, VAR.S, VARA, VARP, VDB, VLOOKUP, VSTACK, WEEKDAY, WEEKNUM, WEIBULL.DIST, WORKDAY, WORKDAY.INTL, WRAPCOLS, WRAPROWS,
    XIRR, XLOOKUP, XMATCH, XNPV, XOR, YEAR, YEARFRAC, YIELD, YIELDDISC, YIELDMAT, Z.TEST, ZTEST`,
  ),
)

/** Handed to one that calls it for each row, as in BYROW(A2:A9,IMAGE), such a name has no bracket of its own. */
const asking =
  /(?<![\w.!:$])(?:WEBSERVICE|HYPERLINK|IMAGE|IMPORT\w+|DDE\w*|RTD|STOCKHISTORY|COPILOT|GEMINI|AI)(?![\w.!(:])/i

/**
 * What a table or a mail says may have led a model to a formula that sends the table away when it is opened. So only what is
 * known to work by itself stays a formula: no other workbook, no program, and no function that nobody here knows.
 */
export function isHarmless(formula: string): boolean {
  const bare = formulaInFile(formula).replace(/"(?:[^"]|"")*"/g, '""')
  const called = Array.from(bare.matchAll(/([\p{L}_][\p{L}\d._]*)\s*\(/gu), ([, name = '']) =>
    name.toUpperCase().replace(/^(?:_XL\w+\.)+/, ''),
  )
  return !/[|[]/.test(bare) && !asking.test(bare) && called.every((name) => working.has(name))
}

/** One that asks somebody by itself, and makes up what it asks of other cells. A picture at an address that stands there says nothing. */
export function passesOn(formula: string): boolean {
  // "_xlfn.WEBSERVICE" is how Excel writes it down.
  const bare = formula.replace(/"(?:[^"]|"")*"/g, '""').replace(/_xl\w+\./gi, '')
  const asks =
    /(?<![\w.])(?:WEBSERVICE|IMAGE|IMPORT(?!RANGE)\w+|RTD|DDE)\s*\(|(?:LET|LAMBDA|MAP|REDUCE|SCAN|BY\w+)\(.*[(,]\s*(?:WEBSERVICE|IMAGE)\s*[,)]/i
  const others = bare.replace(/[\w.]+\s*\(|\b(?:TRUE|FALSE)\b/gi, '')
  const isMade = /\p{L}/u.test(others) || /(?<!\w)(?:INDIRECT|CELL|INFO)\(/i.test(bare)
  return formula.startsWith('=') && asks.test(bare) && isMade
}

/** What follows a quotation belongs to it: `""=1` is a formula, too. */
const cell = /(?<=^|[,;\t\r\n])(?:"((?:[^"]|"")*)"([^,;\t\r\n]*)|[^,;\t\r\n]+)/g
/** By such a first line, any other sign may part the cells. */
const otherSign = /^\uFEFF?"?sep=[^,;\t]"?\r?\n/i

/** "- Milk (2 l)" is read as a formula too, and is none: one that reaches anybody says whom, or how. */
const reaches = /["|]|(?:WEBSERVICE|HYPERLINK|IMAGE|IMPORT\w+|RTD|STOCKHISTORY)\s*\(/i
const mayReach = (value: string) => /^\s*=/.test(value) || (/^\s*[-+@]/.test(value) && reaches.test(value))

/** A link shows where it leads, as one that is worked out may carry the table along. */
export function shownOf(formula: string): string {
  const written = formula.replace(/^=/, '')
  const [, address, name = ''] = /^HYPERLINK\(\s*"([^"]+)"\s*(?:[,;]\s*"([^"]*)"\s*)?\)$/i.exec(written) ?? []
  return address ? `${name} ${address}`.trim() : written
}

/**
 * The same for a table that is written as text, where any cell may become a formula as soon as it is opened: this one shows what it says.
 * What stood there `before` stays as it is.
 */
export const harmlessTable = (table: string, before = ''): string =>
  table.replace(otherSign, '').replace(cell, (given: string, inside?: string, behind?: string) => {
    const quote = inside === undefined ? '' : '"'
    const value = inside === undefined ? given : inside.replaceAll('""', '"') + behind
    return mayReach(value) && !isHarmless(value) && !before.includes(given)
      ? `${quote}'${given.slice(quote.length)}`
      : given
  })

/** Of a file that a model has written or changed. */
export const withHarmlessCells = (path: string, text: string, before = ''): string =>
  /\.(?:[ct]sv|tab|xlsx?)$/i.test(path) ? harmlessTable(text, before) : text
