const ways: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

/** The arrow keys lead to the nearest button in their direction, as one sees it. */
export function walkByArrows(root: HTMLElement): void {
  root.addEventListener('keydown', (event) => {
    const way = ways[event.key]
    const from = event.target as HTMLElement
    // In a line of text, left and right belong to the text.
    if (!way || (from.matches('input') && way[0] !== 0)) return
    event.preventDefault()
    const [x, y] = middleOf(from)
    let nearest: { button: HTMLElement; far: number } | undefined
    for (const button of root.querySelectorAll('button')) {
      const [right, down] = [middleOf(button)[0] - x, middleOf(button)[1] - y]
      const ahead = right * way[0] + down * way[1]
      // What lies aside is further away than it measures.
      const far = ahead + 3 * Math.abs(right * way[1] + down * way[0])
      if (button !== from && ahead > 1 && far < (nearest?.far ?? Number.POSITIVE_INFINITY)) nearest = { button, far }
    }
    nearest?.button.focus()
  })
}

function middleOf(element: Element): [x: number, y: number] {
  const { left, top, width, height } = element.getBoundingClientRect()
  return [left + width / 2, top + height / 2]
}
