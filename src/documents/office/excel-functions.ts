/**
 * Functions that every Excel works out and nobody here does, with how much they take. A workbook may hold them without a
 * result; with more or less than that, Excel calls the file damaged.
 */
const known = `
ACOS 1, ADDRESS 2-5, ASIN 1, ATAN 1, ATAN2 2, AVERAGEA 1-255, CEILING 2, CEILING.MATH 1-3, CHAR 1, CHOOSE 2-255, CLEAN 1, CODE 1,
COLUMN 0-1, COLUMNS 1, COMBIN 2, CORREL 2, COS 1, COUNTBLANK 1, CUMIPMT 6, CUMPRINC 6, DATEDIF 3, DATEVALUE 1, DAYS360 2-3,
DB 4-5, DDB 4-5, DEGREES 1, DOLLAR 1-2, EFFECT 2, EVEN 1, EXACT 2, EXP 1, FACT 1, FIND 2-3, FIXED 1-3, FLOOR 2, FLOOR.MATH 1-3,
FORECAST 3, FV 3-5, GCD 1-255, GEOMEAN 1-255, HLOOKUP 3-4, HOUR 1, HYPERLINK 1-2, IFS 2-254, INDIRECT 1-2, INTERCEPT 2,
IPMT 4-6, IRR 1-2, ISBLANK 1, ISERR 1, ISERROR 1, ISEVEN 1, ISLOGICAL 1, ISNA 1, ISNUMBER 1, ISODD 1, ISOWEEKNUM 1, ISTEXT 1,
LARGE 2, LCM 1-255, LN 1, LOG 1-2, LOG10 1, LOOKUP 2-3, MAXIFS 3-253, MINIFS 3-253, MINUTE 1, MIRR 3, MODE 1-255, MROUND 2, N 1,
NETWORKDAYS 2-3, NETWORKDAYS.INTL 2-4, NOMINAL 2, NOW 0, NPER 3-5, NPV 2-255, ODD 1, OFFSET 3-5, PERCENTILE 2, PERCENTILE.INC 2,
PERCENTRANK 2-3, PI 0, PPMT 4-6, PROPER 1, PV 3-5, QUARTILE 2, QUARTILE.INC 2, QUOTIENT 2, RADIANS 1, RAND 0, RANDBETWEEN 2,
RANK 2-3, RANK.EQ 2-3, RATE 3-6, REPLACE 4, REPT 2, ROW 0-1, ROWS 1, SEARCH 2-3, SECOND 1, SIGN 1, SIN 1, SLN 3, SLOPE 2, SMALL 2,
STDEV 1-255, STDEV.P 1-254, STDEV.S 1-254, STDEVP 1-255, SUBSTITUTE 3-4, SUBTOTAL 2-255, SUMSQ 1-255, SWITCH 3-254, SYD 4, T 1,
TAN 1, TEXT 2, TEXTJOIN 3-254, TIME 3, TIMEVALUE 1, TODAY 0, TRUNC 1-2, VALUE 1, VAR 1-255, VAR.P 1-254, VAR.S 1-254, VARP 1-255,
WEEKNUM 1-2, WORKDAY 2-3, WORKDAY.INTL 2-4, XIRR 2-3, XMATCH 2-4, XNPV 3, XOR 1-254, YEARFRAC 2-3`

const sizes: ReadonlyMap<string, readonly [least: number, most: number]> = new Map(
  known.split(',').map((entry) => {
    const [name = '', count = ''] = entry.trim().split(' ')
    const [least, most = least] = count.split('-').map(Number)
    return [name, [least!, most!]]
  }),
)

/** Whether Excel works out such a call. */
export function isForExcel(name: string, count: number): boolean {
  const [least, most] = sizes.get(name) ?? [1, 0]
  return count >= least && count <= most
}
