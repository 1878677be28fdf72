/** What a text says below a table that is to have a chart: "Chart: bar". */
export const chartLine: RegExp = /^\W*chart\s*[:：]\s*(bar|line|pie)\b/i
