/**
 * The carriers' public help pages that the porting guides link to. A build can replace each with a setting of the same
 * name. Where the exact page isn't confirmed, the address is the start page of that company's help.
 */
export const CARRIER_HELP_URLS = {
  ATT_PIN_URL: 'https://www.att.com/support/',
  ATT_ACCOUNT_URL: 'https://www.att.com/support/',
  ATT_WHOLESALE_URL: 'https://www.att.com/support/',
  GV_PORT_URL: 'https://support.google.com/voice/',
  GV_PIN_URL: 'https://support.google.com/voice/',
  GV_WORKSPACE_URL: 'https://support.google.com/a/',
  VZ_URL: 'https://www.verizon.com/support/port-out-faqs/',
  TMO_URL: 'https://www.t-mobile.com/support/account/transfer-your-phone-number',
  TMO_ACCOUNT_URL: 'https://www.t-mobile.com/support/',
  RC_URL: 'https://support.ringcentral.com/',
  SPRUCE_URL: 'https://help.sprucehealth.com/',
  VONAGE_URL: 'https://businesssupport.vonage.com/',
  GRASSHOPPER_URL: 'https://support.grasshopper.com/',
  CENTURYLINK_URL: 'https://www.centurylink.com/home/help.html',
}

export type CarrierHelpPage = keyof typeof CARRIER_HELP_URLS
