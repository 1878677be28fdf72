import './components.late.css'
import { type Markup, paint } from '#kit/markup'
import { type Refusal, refuse } from '#operations/ui-r16/frame'

/** What the components are made of. They wear the classes of the app's own pieces beside their own. */

/** The one element that the markup describes. */
export function make<Made extends HTMLElement = HTMLElement>(markup: Markup): Made {
  const holder = document.createElement('div')
  paint(holder, markup)
  return holder.firstElementChild as Made
}

type Builder = (...given: never[]) => unknown

/** Where there is no page to build in, each says so. */
export function inPage<Builders extends Record<string, Builder>>(
  builders: Builders,
  sentences: Readonly<Record<keyof Builders, string>>,
): { [Name in keyof Builders]: (...given: Parameters<Builders[Name]>) => ReturnType<Builders[Name]> | Refusal } {
  const made = Object.entries(builders).map(([name, build]) => [
    name,
    (...given: never[]) => (typeof document === 'undefined' ? refuse('MISSING', sentences[name]!) : build(...given)),
  ])
  return Object.fromEntries(made)
}
