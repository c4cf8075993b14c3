/*
 * Seeds one picture among the practice's email images and offers one action that overwrites a
 * template's name in place, as a second person's save would. Templates are read afresh at each
 * use, so an archived one is neither offered nor changed.
 */
import { addEmailImage, emailContentOf } from '#standin/email/emailContentRecords.ts'
import { timestamp } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { insuranceCard } from './demoPictures.ts'
import { DEMO } from './demoPractice.ts'

export function emailTemplatesDemo({ world }: DemoService): Demo {
  const content = () => emailContentOf(world, DEMO.practiceId)
  const shown = () => content().templates.filter(({ archived }) => !archived)
  return {
    title: 'Email templates',
    seed: () => void addEmailImage(world, DEMO.practiceId, 'image/png', insuranceCard()),
    actions: () => [
      {
        label: 'Save a template as a colleague',
        fields: [
          { name: 'id', label: 'Template', value: shown().map(({ id, name }) => ({ value: id, label: name })) },
          { name: 'name', label: 'New name', value: 'Changed by Sam' },
        ],
        run: ({ id, name = '' }) => {
          const template = shown().find((one) => one.id === id)
          if (!template) return 'That template is gone.'
          // The version rises with the name, say from 3 to 4, so a copy opened at 3 no longer
          // matches.
          Object.assign(template, { name, edited: true, version: template.version + 1, updated_at: timestamp(world) })
          return 'Whoever has it open can’t save over it.'
        },
      },
    ],
  }
}
