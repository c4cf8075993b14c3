// Everything the main process consists of. The bare imports register feed processors, signal work, session-end steps
// and late-bound hooks; a service that loads on first use registers through its small `…Listeners.ts` file.
import './account/deviceNoticeListeners.ts'
import './automations/automationsListeners.ts'
import './calls/feed/callFeedService.ts'
import './calls/emergency/emergencyAlertListeners.ts'
import './calls/history/callMarksListeners.ts'
import './calls/history/callHistoryListeners.ts'
import './calls/manager/callListeners.ts'
import './contacts/contactsService.ts'
import './core/session/practicePlace.ts'
import './core/session/sessionService.ts'
import './core/unsettled.ts'
import './email/emailListeners.ts'
import './forms/inbox/formsInboxListeners.ts'
import './fax/faxListeners.ts'
import './keys/keysService.ts'
import './lines/feed/lineSyncService.ts'
import './lines/signal/signalClient.ts'
import './messages/links/linkPreviewService.ts'
import './messages/messagesService.ts'
import './newsletters/mailingListsListeners.ts'
import './payments/paymentsListeners.ts'
import './porting/portOutListeners.ts'
import './practice/quickReplies/quickRepliesListeners.ts'
import './practice/users/memberName.ts'
import './messages/secure/secureChatListeners.ts'
import './receptionist/websiteChatListeners.ts'
import './schedule/waitlistListeners.ts'
import './signIn/lockService.ts'
import './signIn/wipeService.ts'
import './teamChat/teamChatListeners.ts'
import './today/practiceTodosService.ts'
import { accountHandlers } from './account/accountIpc.ts'
import { automationHandlers } from './automations/automationsIpc.ts'
import { callHistoryHandlers } from './calls/history/callHistoryIpc.ts'
import { callManagerHandlers } from './calls/manager/callManagerIpc.ts'
import { contactHandlers } from './contacts/contactsIpc.ts'
import { CONTACT_PAYMENTS_HANDLERS } from './contacts/payments/contactPaymentsIpc.ts'
import { emailContentHandlers } from './email/content/contentIpc.ts'
import { emailDomainHandlers } from './email/domains/emailDomainsIpc.ts'
import { emailSenderHandlers } from './email/senders/emailSendersIpc.ts'
import { emailSetupHandlers } from './email/setup/emailSetupIpc.ts'
import { faxHandlers } from './fax/faxIpc.ts'
import { formHandlers } from './forms/hosted/formsIpc.ts'
import { formsInboxHandlers } from './forms/inbox/formsInboxIpc.ts'
import { formsPacketsHandlers } from './forms/packets/formsPacketsIpc.ts'
import { formsSentHandlers } from './forms/sent/formsSentIpc.ts'
import { formTemplateHandlers } from './formTemplates/formTemplatesIpc.ts'
import type { HandlerTable } from './ipc/registerIpcHandlers.ts'
import { keyHandlers } from './keys/keysIpc.ts'
import { legalHandlers } from './legal/legalIpc.ts'
import { feedHandlers } from './lines/feed/feedIpc.ts'
import { lineControlHandlers } from './lines/lineControlsIpc.ts'
import { lineHandlers } from './lines/linesIpc.ts'
import { bulkTextHandlers } from './messages/group/bulkTextsIpc.ts'
import { messageHandlers } from './messages/messagesIpc.ts'
import { secureChatHandlers } from './messages/secure/secureChatIpc.ts'
import { mailingListHandlers } from './newsletters/mailingListsIpc.ts'
import { designImportHandlers, newsletterHandlers } from './newsletters/newslettersIpc.ts'
import { paymentHandlers } from './payments/paymentsIpc.ts'
import { portingHandlers } from './porting/portingIpc.ts'
import { practiceSettingHandlers } from './practice/details/practiceSettingsIpc.ts'
import { mailingAddressHandlers } from './practice/mailingAddress/mailingAddressIpc.ts'
import { quickReplyHandlers } from './practice/quickReplies/quickRepliesIpc.ts'
import { teamHandlers } from './practice/team/teamIpc.ts'
import { userHandlers } from './practice/users/usersIpc.ts'
import { chatbotHandlers } from './receptionist/chatbotIpc.ts'
import { receptionistHandlers } from './receptionist/receptionistIpc.ts'
import { scheduleHandlers } from './schedule/scheduleIpc.ts'
import { signInHandlers } from './signIn/signInIpc.ts'
import { systemHandlers } from './system/systemIpc.ts'
import { teamMessageHandlers } from './teamChat/lineOnly/teamMessagesIpc.ts'
import { teamChatHandlers } from './teamChat/teamChatIpc.ts'
import { textingRegistrationHandlers } from './textingRegistration/textingRegistrationIpc.ts'
import { todayHandlers } from './today/todayIpc.ts'
import { updateHandlers } from './updates/updatesIpc.ts'

/** One line a feature. */
export const handlerTables: HandlerTable[] = [
  systemHandlers,
  signInHandlers,
  keyHandlers,
  accountHandlers,
  legalHandlers,
  todayHandlers,
  updateHandlers,
  teamHandlers,
  contactHandlers,
  CONTACT_PAYMENTS_HANDLERS,
  paymentHandlers,
  lineHandlers,
  lineControlHandlers,
  userHandlers,
  feedHandlers,
  textingRegistrationHandlers,
  callManagerHandlers,
  callHistoryHandlers,
  messageHandlers,
  quickReplyHandlers,
  mailingAddressHandlers,
  practiceSettingHandlers,
  secureChatHandlers,
  bulkTextHandlers,
  faxHandlers,
  portingHandlers,
  emailContentHandlers,
  emailSetupHandlers,
  emailSenderHandlers,
  emailDomainHandlers,
  chatbotHandlers,
  receptionistHandlers,
  formsSentHandlers,
  formsPacketsHandlers,
  mailingListHandlers,
  newsletterHandlers,
  designImportHandlers,
  formHandlers,
  formTemplateHandlers,
  formsInboxHandlers,
  automationHandlers,
  scheduleHandlers,
  teamChatHandlers,
  teamMessageHandlers,
]
