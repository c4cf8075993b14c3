/*
 * Picks one of the listed templates and has a test e-mail of it sent. Listing, picking and sending
 * run in that order, and the first step that fails decides the message that comes back. A rejected
 * list or test call becomes an `ok: false` result, so callers read the outcome from the record.
 */
import type { LogEvent } from '#main/core/logEvent.ts'
import { TEST_TEXT } from '#shared/email/emailDomains.ts'
import type { EmailTemplate, EmailTestResult, TemplateList } from '#shared/email/emailTemplates.ts'

const TEST_STARTER_ORIGIN = 'starter:directions'

export interface TestDeps {
  templates: {
    list: () => Promise<TemplateList>
    test: (id: string) => Promise<EmailTestResult>
  }
  info: LogEvent
}

type Pickable = Pick<EmailTemplate, 'id' | 'archived' | 'sends_as' | 'origin'>

function pickTestTemplate(templates: readonly Pickable[]): string | null {
  // List order is kept, so without a template of the starter origin the first unarchived regular
  // one is taken. With none left, the answer is null.
  const regular = templates.filter(({ archived, sends_as }) => !archived && sends_as === 'regular')
  return (regular.find(({ origin }) => origin === TEST_STARTER_ORIGIN) ?? regular[0])?.id ?? null
}

/** The service sends the test to the signed-in person's own address. */
export const createSendTest =
  ({ templates, info }: TestDeps) =>
  async (): Promise<EmailTestResult> => {
    const refusal = (message: string) => ({ ok: false, message }) as const
    const listed = await templates.list().catch(() => null)
    // `listed` is null when the call rejected, which reads as a plain failure and not as offline.
    if (listed?.state !== 'ok') return refusal(listed?.state === 'offline' ? TEST_TEXT.offline : TEST_TEXT.failed)
    const id = pickTestTemplate(listed.templates)
    if (!id) return refusal(TEST_TEXT.noTemplate)
    const result = await templates.test(id).catch(() => refusal(TEST_TEXT.failed))
    info(result.ok ? 'email_domain_test_sent' : 'email_domain_test_failed')
    return result
  }
