/*
 * Turns a command's output into chart data and draws it as bars. Reading and drawing are separate:
 * `chartFromTerminal68` gives plain data or null, and `renderChart68` takes such data with a
 * canvas, loading the chart library first if it isn't there. When drawing fails, the same numbers
 * are painted as a table in the canvas's parent.
 */
import { libraries, loadChart68 } from '#files/libraries'
import { html, paint } from '#kit/markup'
import { safely } from '#rules/text'

declare module '#core/records' {
  interface Message {
    /** Made of what a command returned, never of what a model says. */
    chart68?: ChartData
  }
}

export interface ChartData {
  title: string
  labels: string[]
  datasets: { label: string; data: number[] }[]
  source: string
}

const longestName = 80

/** The chart in a command's output: a clean table with numbers in it, parted by tabs or commas. Anything else is none. */
export function chartFromTerminal68(command?: string | null, output?: string | null): ChartData | null {
  return safely(() => {
    const lines = (output ?? '').split('\n').map((line) => line.trim())
    const [head, ...rows] = lines.filter(Boolean).map(fieldsOf)
    // A label column and at least one more, two rows or more, and equal width throughout; one
    // ragged row rejects the whole table.
    if (!head || head.length < 2 || rows.length < 2 || rows.some((row) => row.length !== head.length)) return null
    const datasets = head.slice(1).flatMap((label, place) => {
      const column = rows.map((row) => row[place + 1]!)
      // One field that is no plain decimal drops its column, not the table: "5%" and "1e3" both
      // fail. The empty array makes `flatMap` leave the column out.
      return column.every((field) => /^-?\d+(?:\.\d+)?$/.test(field)) ? [{ label, data: column.map(Number) }] : []
    })
    if (datasets.length === 0) return null
    const name = (command ?? '').slice(0, longestName)
    return {
      title: name || 'Terminal output',
      labels: rows.map((row) => row[0]!),
      datasets,
      source: `Terminal: ${name}`,
    }
  }, null)
}

function fieldsOf(line: string): string[] {
  // A single tab makes the line tab-parted, and its commas then belong to the fields. Those fields
  // keep their inner spaces, so " 12" after a tab is no number.
  return line.includes('\t') ? line.split('\t') : line.split(',').map((field) => field.trim())
}

const colours = ['--accent', '--good', '--warning', '--ink-soft']

/** Draws the bars, or shows their numbers where that is not possible. */
export function renderChart68(canvas: HTMLCanvasElement | null, data?: ChartData | null): void {
  if (!canvas || !Array.isArray(data?.labels) || !data.datasets?.length) return
  if (libraries.charts) drawChart(canvas, data)
  else void loadChart68().then(() => drawChart(canvas, data))
}

function drawChart(canvas: HTMLCanvasElement, data: ChartData): void {
  const { charts: Chart } = libraries
  // The row may have been redrawn while the library was loading, and its canvas is then out of the
  // page.
  if (!canvas.isConnected) return
  try {
    // Caught below, so a missing library leads to the table just like a failed drawing.
    if (!Chart) throw new Error('The chart library did not load')
    // Rows are made anew at each change, and their charts would stay in memory.
    for (const chart of Object.values(Chart.instances)) {
      // Also frees this canvas if it already has a chart, since Chart.js refuses a second one on
      // the same canvas.
      if (chart.canvas === canvas || !chart.canvas?.isConnected) chart.destroy()
    }
    const look = getComputedStyle(canvas)
    Chart.defaults.font.family = look.fontFamily
    Chart.defaults.color = look.color
    Chart.defaults.borderColor = look.getPropertyValue('--line')
    // Read from the page's style at the time of drawing. The fifth set of bars starts again with
    // the first colour.
    const colourOf = (place: number) => look.getPropertyValue(colours[place % colours.length]!)
    const datasets = data.datasets.map(({ label, data }, place) => {
      return { label, data, backgroundColor: colourOf(place), borderRadius: 4, maxBarThickness: 48 }
    })
    new Chart(canvas, {
      type: 'bar',
      data: { labels: data.labels, datasets },
      options: {
        responsive: true,
        maintainAspectRatio: false,
        scales: { x: { grid: { display: false } }, y: { border: { display: false } } },
        plugins: {
          legend: { display: datasets.length > 1, labels: { boxWidth: 12, boxHeight: 12 } },
          title: { display: Boolean(data.title), text: data.title },
        },
      },
    })
  } catch {
    showNumbers(canvas, data)
  }
}

function showNumbers(canvas: HTMLCanvasElement, { labels, datasets }: ChartData): void {
  const rows = labels.map(
    (label, place) =>
      html`<tr><th scope="row">${label}</th>${datasets.map(({ data }) => html`<td>${data[place]}</td>`)}</tr>`,
  )
  const head = datasets.map(({ label }) => html`<th scope="col">${label}</th>`)
  const table = html`<table class="chart-table68"><thead><tr><td></td>${head}</tr></thead><tbody>${rows}</tbody></table>`
  // Painted into the parent, because a canvas can't show a table itself.
  if (canvas.parentElement) paint(canvas.parentElement, table)
}
