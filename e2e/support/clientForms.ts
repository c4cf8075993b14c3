import type { Page } from 'playwright-core'

import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { addForm, practiceOf } from '#standin/forms/formRecords.ts'
import type { World } from '#standin/world.ts'

/** Publishes a form of the demo practice, and gives the addresses of its two looks. */
export function publish(world: World, elements: FormElement[], theme_spec?: unknown) {
  const form_spec = { ...buildEmptyForm('secure_intake').spec, elements }
  const { form_id, form_slug } = addForm(world, 'willow', { name: 'Intake', form_spec, theme_spec, embedKey: 'key' })
  return {
    hosted: `${world.origin()}/f/${practiceOf(world, 'willow')?.slug}/${form_slug}`,
    embedded: `${world.origin()}/f/${form_id}?key=key`,
  }
}

export async function drawSignature(page: Page): Promise<void> {
  const pad = page.getByRole('application', { name: 'Draw your signature' })
  await pad.hover({ position: { x: 30, y: 60 } })
  await page.mouse.down()
  await pad.hover({ position: { x: 120, y: 20 } })
  // The pen is lifted outside the pad.
  await page.mouse.move(2, 2)
  await page.mouse.up()
}
