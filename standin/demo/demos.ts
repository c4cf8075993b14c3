/*
 * Puts the demos of all features into one list. Nearly all of them are built from the same service
 * object, so they act on one world, one router and one signal socket, and what one demo changes
 * the others can see. The phone demo takes the telephony instead.
 */
import type { Telephony } from '#standin/calls/switch/telephony.ts'

import { accountDemo } from './accountDemo.ts'
import { automationsDemo } from './automationsDemo.ts'
import { callHistoryDemo } from './callHistoryDemo.ts'
import { computerDemo } from './computerDemo.ts'
import { contactsDemo } from './contactsDemo.ts'
import type { Demo, DemoService } from './demo.ts'
import { emailDemo } from './emailDemo.ts'
import { emailTemplatesDemo } from './emailTemplatesDemo.ts'
import { faxDemo } from './faxDemo.ts'
import { formsDemo } from './formsDemo.ts'
import { groupTextDemo } from './groupTextDemo.ts'
import { linesDemo } from './linesDemo.ts'
import { newslettersDemo } from './newslettersDemo.ts'
import { noticesDemo } from './noticesDemo.ts'
import { paymentsDemo } from './paymentsDemo.ts'
import { phoneDemo } from './phoneDemo.ts'
import { portingDemo } from './portingDemo.ts'
import { practiceDemo } from './practiceDemo.ts'
import { receptionistDemo } from './receptionistDemo.ts'
import { scheduleDemo } from './scheduleDemo.ts'
import { secureChatDemo } from './secureChatDemo.ts'
import { sentFormsDemo } from './sentFormsDemo.ts'
import { teamChatDemo } from './teamChatDemo.ts'
import { textingDemo } from './textingDemo.ts'
import { textsDemo } from './textsDemo.ts'
import { todayDemo } from './todayDemo.ts'
import { webChatDemo } from './webChatDemo.ts'

/**
 * Meant to be called once for a service: a demo may keep state of its own, such as the offline
 * flag of the computer demo, and a second list would start with a fresh flag while the router is
 * shared. A new demo needs a title that no other has, because the page finds it by title.
 */
export const demosOf = (service: DemoService, telephony: Telephony): Demo[] => [
  // One line a feature, in the order of the cards on the stand-in's page.
  textsDemo(service),
  computerDemo(service),
  phoneDemo(telephony),
  linesDemo(service),
  portingDemo(service),
  receptionistDemo(service),
  textingDemo(service),
  callHistoryDemo(service),
  scheduleDemo(service),
  accountDemo(service),
  practiceDemo(service),
  noticesDemo(service),
  secureChatDemo(service),
  webChatDemo(service),
  groupTextDemo(service),
  automationsDemo(service),
  newslettersDemo(service),
  formsDemo(service),
  faxDemo(service),
  emailDemo(service),
  emailTemplatesDemo(service),
  sentFormsDemo(service),
  todayDemo(service),
  teamChatDemo(service),
  contactsDemo(service),
  // After the contacts, whom it asks for money.
  paymentsDemo(service),
]
