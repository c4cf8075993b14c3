/*
 * Generates the whole text of tokens.css from the palette and the times of marking done, then
 * compares it with the file. The test fails when the two have drifted apart, and an update run
 * writes the file anew.
 */
import { expect, test } from 'vitest'

import { DONE_TIMING } from '#ui/spine/doneController.ts'

import { colorsOf, type ColorScheme } from './palette.ts'

// A gradient takes its colours where it is declared, so it stands in each block beside them.
const variables = (scheme: ColorScheme) => [
  `color-scheme: ${scheme};`,
  ...Object.entries(colorsOf(scheme)).map(([role, color]) => `--kivo-${role}: ${color.toLowerCase()};`),
  '--kivo-ai-gradient-strong: linear-gradient(120deg, var(--kivo-ai-strong-from), var(--kivo-ai-strong-to));',
  '--kivo-ai-gradient-soft: linear-gradient(120deg, var(--kivo-ai-soft-from), var(--kivo-ai-soft-to));',
  '--ant-color-bg-layout: var(--kivo-page);',
]

/**
 * One rule for all its selectors; in dark, the row `tint` becomes `--kivo-tint: #4cc2b4;`.
 */
const block = (selectors: string[], scheme: ColorScheme, indent = '  ') =>
  [
    `${indent}${selectors.join(`,\n${indent}`)} {`,
    ...variables(scheme).map((line) => `${indent}  ${line}`),
    `${indent}}`,
  ].join('\n')

/**
 * A root marked light is left out of the media query, so that an explicit choice beats the system.
 * An element with `data-kivo-scheme` declares the variables itself, which overrides what it would
 * inherit from the root.
 */
const sheet = `/* Written by tokens.test.ts from palette.ts and DONE_TIMING. After a change there: npx vitest run -u theme/tokens */
@layer ui {
${block([':root', "[data-kivo-scheme='light']"], 'light')}

  @media (prefers-color-scheme: dark) {
${block([":root:not([data-theme='light'])"], 'dark', '    ')}
  }

${block([":root[data-theme='dark']", "[data-kivo-scheme='dark']"], 'dark')}

  :root {
    --kivo-spine-press: ${DONE_TIMING.pressMs}ms;
    --kivo-spine-fold-at: ${DONE_TIMING.foldAtMs}ms;
    --kivo-spine-fold: ${DONE_TIMING.foldMs}ms;
    --kivo-spine-reduce-fade: ${DONE_TIMING.reduceFadeMs}ms;
    --kivo-spine-undo: ${DONE_TIMING.undoMs}ms;
  }
}
`

test('tokens.css holds the palette and the times of marking done', async () => {
  await expect(sheet).toMatchFileSnapshot('tokens.css')
})
