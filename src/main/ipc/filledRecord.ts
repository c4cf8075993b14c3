import { z } from 'zod'

import { isRecordObject } from '#shared/values/read.ts'

/** Settings on their way to the service. Saved empty, they would erase what is stored. */
export const filledRecord = <Settings>() =>
  z.custom<Settings>((value) => isRecordObject(value) && Object.keys(value).length > 0, 'Invalid settings')
