// Every channel from the screens to the main process. Each feature's file exports its areas, and is listed here.

import * as account from './account.ts'
import * as automations from './automations.ts'
import * as callHistory from './callHistory.ts'
import * as calls from './calls.ts'
import * as contacts from './contacts.ts'
import * as core from './core.ts'
import type { BridgeOf } from './define.ts'
import * as email from './email.ts'
import * as fax from './fax.ts'
import * as forms from './forms.ts'
import * as formTemplates from './formTemplates.ts'
import * as keys from './keys.ts'
import * as legal from './legal.ts'
import * as lines from './lines.ts'
import { lines as lineMethods } from './lines.ts'
import * as messages from './messages.ts'
import * as newsletters from './newsletters.ts'
import * as payments from './payments.ts'
import * as porting from './porting.ts'
import * as practice from './practice.ts'
import * as receptionist from './receptionist.ts'
import * as schedule from './schedule.ts'
import * as signIn from './signIn.ts'
import * as teamChat from './teamChat.ts'
import * as textingRegistration from './textingRegistration.ts'
import * as today from './today.ts'

export const areas = {
  ...account,
  ...automations,
  ...callHistory,
  ...calls,
  ...contacts,
  ...core,
  ...email,
  ...fax,
  ...forms,
  ...formTemplates,
  ...legal,
  ...keys,
  ...lines,
  ...messages,
  ...newsletters,
  ...payments,
  ...porting,
  ...practice,
  ...receptionist,
  ...schedule,
  ...signIn,
  ...teamChat,
  ...today,
  /** One area for the screens. Each feature declares the methods that it answers. */
  get lines() {
    return {
      ...lineMethods,
      ...messages.lines,
      ...practice.lines,
      ...receptionist.lines,
      ...textingRegistration.lines,
    }
  },
}

export type Areas = typeof areas

/** `window.kivo` */
export type KivoBridge = BridgeOf<Areas>
