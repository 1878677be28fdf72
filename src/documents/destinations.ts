/** An operation of a connected service, with what it takes. */
export interface ConnectorCall {
  op: string
  args: Record<string, unknown>
}

/**
 * Check `ok` first, then `destination`: Google and Canva come with a call that is still to be run,
 * Gamma and Overleaf with files that the user carries over by hand.
 */
export type Destined =
  | { ok: false; error: string }
  | { ok: true; destination: 'google' | 'canva'; kind?: string; call: ConnectorCall; exportOp?: string; note: string }
  | {
      ok: true
      destination: 'gamma' | 'overleaf'
      mode: 'file-handoff'
      /**
       * Gamma fills `file`, Overleaf fills `files`, keyed by file name.
       */
      file?: { name: string; base64: string; mime: string }
      files?: Record<string, string>
      instructions: string
    }

const note = 'Runs through the detail-screen write-approval flow — nothing is written until it is approved there.'
const refuse = (error: string): Destined => ({ ok: false, error })

/**
 * Its keys are also the kinds that `googleDestination116` accepts. A new kind needs an entry in
 * `content` there too, or its call goes out with nothing but a title.
 */
export const GOOGLE_OPS = {
  doc: {
    create: 'gdocs.createDoc',
    createFromUpload: 'gdocs.createDocFromUpload',
    revise: 'gdocs.reviseDoc',
    append: 'gdocs.appendText',
  },
  sheet: {
    create: 'gsheets.createSheet',
    append: 'gsheets.appendValues',
    update: 'gsheets.updateValues',
    style: 'gsheets.styleSheet',
  },
  deck: {
    create: 'gslides.createDeck',
    createFromUpload: 'gslides.createDeckFromUpload',
    update: 'gslides.updateDeck',
  },
} as const

/**
 * Nothing is required here, since each destination needs something else and refuses by itself when
 * that is absent.
 */
export interface Artifact {
  title?: string
  text?: string
  values?: unknown
  slides?: unknown
  base64?: string
  format?: string
}

/** Prepares a new document of Google. Nothing is sent from here: the service's own screen asks first. */
export function googleDestination116(kind: string, artifact: Artifact): Destined {
  // Own keys only, so that an inherited name such as "toString" is refused like any other unknown
  // kind.
  if (!Object.hasOwn(GOOGLE_OPS, kind)) {
    return refuse(`Unknown Google destination kind "${kind}" — use doc, sheet, or deck.`)
  }
  // A null artifact thus ends in the refusal for a missing title instead of throwing.
  const { title, text, values, slides } = artifact ?? {}
  if (!title) return refuse('The artifact has no title to publish under.')
  // Empty content is no reason to refuse: kind "sheet" with the title "Costs" and no values gives
  // gsheets.createSheet with { title: "Costs", values: [] }.
  const content = { doc: { text: text || '' }, sheet: { values: values || [] }, deck: { slides: slides || [] } }
  const known = kind as keyof typeof content
  const call = { op: GOOGLE_OPS[known].create, args: { title, ...content[known] } }
  return { ok: true, destination: 'google', kind, call, note }
}

export function canvaDestination116(
  { base64, title, format }: Artifact,
  { fromBrandTemplate, brandTemplateId }: { fromBrandTemplate?: boolean; brandTemplateId?: string } = {},
): Destined {
  if (!base64) return refuse('Nothing compiled to send to Canva yet.')
  if (fromBrandTemplate && !brandTemplateId) {
    return refuse(
      'A brand template id is needed — the Canva leg has no brand-template gallery to browse, so pick the template in Canva first.',
    )
  }
  const named = title || 'Vexora design'
  // A template call carries only the id and the title. An import carries the file itself, taken
  // for a pptx unless the artifact names a format.
  const call = fromBrandTemplate
    ? { op: 'canva.createDesignFromBrandTemplate', args: { brandTemplateId, title: named } }
    : { op: 'canva.importDesignFile', args: { title: named, base64, format: format || 'pptx' } }
  return { ok: true, destination: 'canva', call, exportOp: 'canva.createExport', note }
}

/**
 * It refuses in every case, but in the shape of the other destinations, so that a caller can show
 * the error in the same way.
 */
export function listBrandTemplates116(): Destined {
  return refuse(
    'Canva brand templates cannot be browsed from here — the Canva leg has no list-brand-templates operation. Open Canva, pick the template there, and paste its id.',
  )
}

/**
 * The name and type are those of a .pptx whatever `format` says, so `base64` has to hold one.
 */
export function gammaDestination116({ base64, title }: Artifact): Destined {
  if (!base64) return refuse('No compiled deck to hand to Gamma yet.')
  const mime = 'application/vnd.openxmlformats-officedocument.presentationml.presentation'
  return {
    ok: true,
    destination: 'gamma',
    mode: 'file-handoff',
    file: { name: `${title || 'deck'}.pptx`, base64, mime },
    instructions:
      'Gamma has no API to publish to. Download the .pptx, open https://gamma.app, choose Import, and upload it — Gamma turns the slides into a Gamma deck.',
  }
}

export function overleafDestination116({ files }: { files?: Record<string, string> }): Destined {
  // This refuses a missing map, a map without main.tex and an empty main.tex alike.
  if (!files?.['main.tex']) return refuse('An Overleaf project needs a main.tex file.')
  return {
    ok: true,
    destination: 'overleaf',
    mode: 'file-handoff',
    files,
    instructions:
      'Overleaf has no API to publish to, and LaTeX is not compiled in the app. Download the project as a .zip, open https://www.overleaf.com, choose New Project → Upload Project, and upload it — Overleaf compiles the PDF.',
  }
}

/**
 * Takes the place of an empty body, so that the project still has a main.tex that
 * `overleafDestination116` accepts.
 */
const article = '\\documentclass{article}\n\\begin{document}\n\n\\end{document}\n'

export function texProject116(
  name: string = '',
  body: string = '',
  more: Record<string, string> = {},
): { ok: true; name: string; files: Record<string, string> } {
  // `more` is spread last, so a main.tex in it replaces the body. With no name, no body and a
  // refs.bib in `more`, the project is called overleaf-project and holds the bare article beside
  // refs.bib.
  return { ok: true, name: name || 'overleaf-project', files: { 'main.tex': body || article, ...more } }
}
