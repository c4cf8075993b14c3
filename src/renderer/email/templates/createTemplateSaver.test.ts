/*
 * Runs the saver against a scripted list of answers and checks both what the caller gets back and
 * what was really sent.
 */
import { expect, test } from 'vitest'

import type { EmailTemplate, TemplateInput, TemplateWriteResult } from '#shared/email/emailTemplates.ts'

import { createTemplateSaver } from './createTemplateSaver.ts'

const words = (name: string): TemplateInput => ({ name, sends_as: 'secure', secure: { page_title: 'Hello', body: [] } })
const saved = (version: number): TemplateWriteResult => ({ ok: true, template: { id: 't1', version } as EmailTemplate })
const fails = (problem: 'unknown' | 'offline' | 'failed'): TemplateWriteResult => ({ ok: false, problem, message: '' })

// Four saves cause five sends. The second save only retries First and stops at its unknown answer.
// The third learns from that retry that t1 exists at version 1, and then sends Second with that id
// and version.
test('newer words go to the template that a lost answer had made, and wait until that is known', async () => {
  const answers = [fails('unknown'), fails('unknown'), saved(1), fails('unknown'), saved(2)]
  const sent: TemplateInput[] = []
  const save = createTemplateSaver(async (input) => {
    sent.push(input)
    // Running out of scripted answers gives a failure, so one send too many can't pass as a
    // success.
    return answers.shift() ?? fails('failed')
  })
  expect(await save(words('First'))).toMatchObject({ problem: 'unknown' })
  expect(await save(words('Second'))).toMatchObject({ problem: 'unknown' })
  expect(await save(words('Second'))).toMatchObject({ problem: 'unknown' })
  // The same words again are the same save, also once they belong to a template.
  expect(await save(words('Second'))).toMatchObject({ ok: true })
  const second = { ...words('Second'), id: 't1', version: 1 }
  expect(sent).toEqual([words('First'), words('First'), words('First'), second, second])
})
