/*
 * Builds complete HTML documents as strings: the shared stylesheet, then the caller's own, then
 * the caller's body. The title is escaped here, while style and body go in verbatim, so a caller
 * has to escape the values it puts into them.
 */
import { escapeHtml } from '#shared/values/escapeHtml.ts'

export { escapeHtml }

/**
 * Each light-dark() gives its first colour in light mode and its second in dark. This depends on
 * color-scheme naming both; without it the light colours would apply in dark mode too. The
 * caller's style follows this text in the same element, so its rules win over these at equal
 * specificity.
 */
const STYLE = `
  :root {
    color-scheme: light dark;
    --ink: light-dark(#0a3330, #e6efed);
    --soft-ink: light-dark(#4a6260, #a7b8b5);
    --tint: light-dark(#1e7a71, #4cc2b4);
    --soft-tint: light-dark(#e3f4f1, #16332f);
    --surface: light-dark(#ffffff, #16201f);
    --line: light-dark(#dce4e3, #2b3937);
  }
  * { box-sizing: border-box; }
  body { margin: 0; background: light-dark(#f6f8f8, #0e1514); color: var(--ink); font: 15px/1.5 system-ui, sans-serif; }
  h1 { margin: 0 0 0.25rem; font-size: 1.6rem; letter-spacing: -0.02em; }
  h2 { margin: 0; font-size: 1.05rem; }
  p { margin: 0; color: var(--soft-ink); }
  a { color: var(--tint); font-weight: 600; }
  label { display: grid; gap: 0.2rem; color: var(--soft-ink); font-size: 0.85rem; }
  input, select, button { padding: 0.5rem 0.75rem; border-radius: 8px; font: 15px/1.4 system-ui, sans-serif; }
  input, select { width: 100%; border: 1px solid var(--line); background: var(--surface); color: var(--ink); }
  button { border: 0; background: var(--soft-tint); color: var(--tint); font-weight: 600; cursor: pointer; }
  button.main { background: var(--tint); color: var(--surface); }
  :focus-visible { outline: 2px solid var(--tint); outline-offset: 2px; }
  .card { display: grid; gap: 0.9rem; padding: 1.25rem; border: 1px solid var(--line); border-radius: 14px; background: var(--surface); }
  form { display: grid; gap: 0.6rem; }
  [role='alert'] { color: light-dark(#b4462e, #f28b73); }
`

/** A page of the stand-in, in the look that all of them share. */
export const htmlPage = (title: string, body: string, style = ''): string =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
  <title>${escapeHtml(title)}</title><link rel="icon" href="data:,"><style>${STYLE}${style}</style></head><body>${body}</body></html>`
