// What the years have left in the demo practice: things that were given up, and people who come, share and leave.
import type { Demo, DemoService } from '#standin/demo/demo.ts'

import { formerColleagues } from './formerColleagues.ts'
import { pastContacts } from './pastContacts.ts'
import { releasedLinesOf } from './pastLines.ts'

export const pastOf = (service: DemoService): Demo[] => [
  releasedLinesOf(service),
  pastContacts(service),
  formerColleagues(service),
]
