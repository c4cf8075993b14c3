/**
 * Names the sections and pages of the AI panel and holds the heading words of its sub-pages.
 * `SUB_PAGES` is keyed by each page but `main`, so a new page without words doesn't compile.
 */
export type PanelSection = 'sounds' | 'cando' | 'crisis' | 'advanced'
export type PanelPage = 'main' | 'knows' | 'cando' | 'transfer' | 'crisis'

export const LINE_ANSWERS_TITLE = 'Answers just for this line'

export const SUB_PAGES: Record<Exclude<PanelPage, 'main'>, { title: string; sub: string }> = {
  knows: {
    title: LINE_ANSWERS_TITLE,
    sub: 'Only callers to this line hear these, along with your practice’s answers. Website chat doesn’t use them.',
  },
  cando: { title: 'What it can do', sub: 'Turn on what the AI may do for callers.' },
  transfer: { title: 'Transfer to a person', sub: 'The AI can connect callers to someone on your team.' },
  crisis: { title: 'Crisis calls', sub: 'When a caller may be in crisis.' },
}
