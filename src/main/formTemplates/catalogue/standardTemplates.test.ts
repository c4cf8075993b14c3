/*
 * Checks the template catalogue in two passes. The first compares a fixed table of rows with
 * values computed from the listed templates, so a change to a template's version, element count or
 * required questions needs its row changed too. The second runs once per template and holds it to
 * the schemas and to wording rules that the schemas don't express.
 */
import { expect, test } from 'vitest'

import { blankIn, categoryFromSource, isTemplateId } from '#shared/forms/formTemplates.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import { formSpecSchema } from '#shared/formspec/formSpecSchema.ts'
import { themeSpecSchema } from '#shared/formspec/themeSpecSchema.ts'

import { STANDARD_TEMPLATES } from './standardTemplates.ts'

const idsOf = (entries: typeof STANDARD_TEMPLATES) => entries.map(({ template_id }) => template_id)

/** In the catalogue's order: id, category, version, elements, and the questions that a client must answer. */
const GIVEN = `
newsletter-signup website 3 5 1
video-recording-consent intake 1 22 3
lpc-associate-agreement intake 1 14 5
supervisory-billing-notification admin 1 19 3
authorization-release-information admin 2 24 6
telehealth-consent-detailed intake 1 26 7
payment-authorization admin 1 16 3
financial-responsibility-agreement admin 1 37 3
mental-health-intake intake 1 70 11
consent-for-treatment intake 1 49 12
authorization-release-phi-comprehensive admin 1 88 15
mental-health-history-questionnaire intake 1 103 22
phq9-depression-screening screening 1 47 14
gad7-anxiety-screening screening 1 60 12
safety-risk-assessment screening 1 133 30
cage-aid-substance-use-screening screening 1 110 9
trauma-screening-pcl5 screening 1 92 26
minor-client-guardian-consent intake 1 91 26
safety-plan ongoing 1 117 18
identity-verification intake 2 39 10
`
  .trim()
  .split('\n')

test('the catalogue holds the given templates in their order, each complete', () => {
  const given = GIVEN.map((row) => row.split(' ')[0])
  // Templates without a row drop out here, so they may stand anywhere in between. A listed
  // template that is gone or moved makes the rows differ.
  const found = STANDARD_TEMPLATES.filter(({ template_id }) => given.includes(template_id)).map((entry) => {
    const { elements } = entry.form_spec
    // Headings and paragraphs count as elements but not as questions.
    const required = elements.filter((one) => isQuestion(one) && 'required' in one && one.required)
    return [
      entry.template_id,
      categoryFromSource(entry.category),
      entry.version,
      elements.length,
      required.length,
    ].join(' ')
  })
  expect(found).toEqual(GIVEN)
  expect(idsOf(STANDARD_TEMPLATES)).toEqual([...new Set(idsOf(STANDARD_TEMPLATES))])
})

test.each(STANDARD_TEMPLATES)('$template_id is a valid form', ({ template_id, best_for, form_spec, theme_spec }) => {
  const { elements } = form_spec
  const ids = elements.map(({ id }) => id)
  expect(isTemplateId(template_id) && best_for.length <= 500).toBe(true)
  // Equality asks for more than a successful parse: a key that the schema drops or a default that
  // it fills in fails too.
  expect(formSpecSchema.parse(form_spec)).toEqual(form_spec)
  expect(() => themeSpecSchema.parse(theme_spec)).not.toThrow()
  expect(ids).toEqual([...new Set(ids)])

  // The standard notices belong to the standard look: a document has neither.
  const hasNotices = ids.some((id) => id.startsWith('disclaimer_'))
  // This works both ways: notices without this accent color fail, and so does this color without
  // notices.
  expect(hasNotices).toBe(theme_spec.accent_color === '#0B4AA2')

  // Whoever reads the answers may not see the question before.
  const labels = elements.filter(isQuestion).flatMap(({ label }) => label ?? [])
  expect(labels).toEqual([...new Set(labels)])
  // “If yes, when?” fails, while “New provider: their fax or secure email” passes because it names
  // its subject first.
  expect(labels.filter((label) => /^(?:if \w+[:,]|their )/i.test(label))).toEqual([])

  // The form builder asks for each before the form goes live.
  const withBlanks = elements.filter((element) => /\[[a-z]/i.test(JSON.stringify(element)))
  // The letter right after the bracket keeps JSON's own [" and [{ from counting as blanks.
  expect(elements.filter(blankIn)).toEqual(withBlanks)

  const texts = JSON.stringify(elements)
  const asksAboutSuicide = /suicid|better off dead/i.test(texts)
  expect(!asksAboutSuicide || /\b988\b/.test(texts)).toBe(true)
})
