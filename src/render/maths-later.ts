import { libraries, loadMaths } from '#files/libraries'
import { Markup, paint } from '#kit/markup'
import { typesetter } from '#render/maths'
import { reachScrollers } from '#render/scrollers'

/**
 * The typesetter is the largest part of the app, and most chats have no formula, so the first one brings it in. Until it
 * is there a formula stands in plain signs. True when the markup has such formulas.
 */
export function typesetLater(markup: string): boolean {
  if (libraries.maths || !markup.includes('<span data-formula="')) return false
  void loadMaths().then(typesetPage)
  return true
}

function typesetPage(): void {
  if (!libraries.maths) return
  const texts = new Map<Element | null, ReturnType<typeof typesetter>>()
  for (const formula of document.querySelectorAll<HTMLElement>('[data-formula]')) {
    const text = formula.closest('.text')
    const typeset = texts.get(text) ?? typesetter()
    texts.set(text, typeset)
    const markup = typeset(formula.dataset.formula!, formula.dataset.display === 'true')
    if (markup) paint(formula, Markup.trusted(markup))
    formula.removeAttribute('data-formula')
    reachScrollers(formula)
  }
}
