import { theme, type MappingAlgorithm, type ThemeConfig } from 'antd'

import { colorsOf, type ColorScheme } from './palette.ts'

const FONT = "Inter, -apple-system, BlinkMacSystemFont, 'Segoe UI', sans-serif"
const POPOVER_SHADOW = '0 8px 24px rgba(10, 51, 48, 0.16)'

/** The class that carries the framework's published variables; the document root wears it too. */
export const FRAMEWORK_VARIABLES = 'kivo-framework'

type Look = Required<Pick<ThemeConfig, 'token' | 'components'>>

function lookOf(scheme: ColorScheme): Look {
  const color = colorsOf(scheme)
  return {
    token: {
      colorPrimary: color.tint,
      colorLink: color.tint,
      colorSuccess: color.tint,
      colorInfo: color.tint,
      colorWarning: color.amber,
      colorError: color.coral,
      // What the framework derives from colours as deep as ours is a dull grey, and in the dark a hidden link.
      colorPrimaryBg: color['tint-soft'],
      colorPrimaryBgHover: color['tint-soft'],
      colorSuccessBg: color['tint-soft'],
      colorInfoBg: color['tint-soft'],
      colorWarningBg: color['amber-soft'],
      colorErrorBg: color['coral-soft'],
      colorLinkHover: color.tint,
      colorLinkActive: color.tint,
      // The framework draws its focus ring with these two.
      colorPrimaryBorder: color.tint,
      lineWidthFocus: 2,
      controlOutline: `${color.tint}47`,
      colorText: color.ink,
      colorTextSecondary: color.ink2,
      colorTextTertiary: color['ink3-text'],
      colorTextQuaternary: color.ink3,
      colorTextDisabled: color.ink3,
      // A hint in an empty field is read, so it takes the readable ink.
      colorTextPlaceholder: color['ink3-text'],
      colorBgLayout: color.page,
      colorBgContainer: color.surface,
      colorBgElevated: color.surface,
      colorFillTertiary: color.field,
      colorBorder: color.separator,
      colorBorderSecondary: color.hairline,
      colorBgMask: scheme === 'dark' ? 'rgba(0, 0, 0, 0.55)' : 'rgba(10, 51, 48, 0.35)',
      fontFamily: FONT,
      fontSize: 14,
      fontSizeSM: 12,
      fontSizeLG: 15,
      fontSizeHeading1: 24,
      fontSizeHeading4: 17,
      borderRadius: 6,
      borderRadiusSM: 4,
      borderRadiusLG: 7,
      borderRadiusXS: 2,
      boxShadowSecondary: POPOVER_SHADOW,
      motionDurationFast: '0.12s',
      motionDurationMid: '0.2s',
      motionDurationSlow: '0.32s',
    },
    components: {
      Button: {
        colorPrimary: color.ink,
        colorPrimaryHover: color.ink2,
        colorPrimaryActive: color.ink,
        primaryColor: color['on-ink'],
        dangerColor: color['on-coral'],
        borderRadius: 7,
        fontWeight: 600,
        primaryShadow: 'none',
        defaultShadow: 'none',
        dangerShadow: 'none',
      },
      Input: {
        colorBgContainer: color.field,
        hoverBg: color.field,
        activeBg: color.field,
        activeBorderColor: color.tint,
        hoverBorderColor: color.separator,
      },
      InputNumber: { colorBgContainer: color.field, hoverBg: color.field, activeBg: color.field },
      DatePicker: { colorBgContainer: color.field, hoverBg: color.field, activeBg: color.field },
      Select: { selectorBg: color.field },
      // An empty box is a control too, and has to be seen.
      Checkbox: { colorBorder: color['control-outline'] },
      Radio: { colorBorder: color['control-outline'] },
      Card: { borderRadiusLG: 7 },
      Modal: { borderRadiusLG: 7 },
      Menu: {
        itemBg: color.sidebar,
        itemSelectedBg: color['tint-soft'],
        itemSelectedColor: color.tint,
        itemBorderRadius: 6,
      },
      Segmented: { trackBg: color.field, itemSelectedBg: color.surface, borderRadius: 7 },
      Tag: { borderRadiusSM: 4 },
      Badge: { colorError: color.coral },
      Switch: {
        colorPrimary: color.tint,
        // The framework paints the track of a switch that is off with these two.
        colorTextQuaternary: color['switch-off'],
        colorTextTertiary: color['switch-off'],
      },
    },
  }
}

/** The dark derivation dims the main colours once more; ours are made for the dark already. */
const exactColors: MappingAlgorithm = (seed, map = theme.defaultAlgorithm(seed)) => ({
  ...map,
  colorPrimary: seed.colorPrimary,
  colorSuccess: seed.colorSuccess,
  colorWarning: seed.colorWarning,
  colorError: seed.colorError,
  colorInfo: seed.colorInfo,
  colorLink: seed.colorLink,
})

const lightTheme = lookOf('light')
const darkTheme = lookOf('dark')

// `contentPadding` works, but the framework's types leave it out.
const dialogPadding = { paddingContentHorizontalLG: 24, paddingMD: 20, contentPadding: 0 } as object

const layoutOverrides = {
  token: { controlHeight: 36, controlHeightLG: 44, controlHeightSM: 28 },
  components: {
    Typography: { fontWeightStrong: 600 },
    Spin: { dotSize: 20, dotSizeSM: 16, dotSizeLG: 32 },
    Modal: dialogPadding,
  },
} satisfies Look

export function buildThemeConfig(scheme: ColorScheme, reduceMotion = false): ThemeConfig {
  const look = scheme === 'dark' ? darkTheme : lightTheme
  return {
    algorithm: scheme === 'dark' ? [theme.darkAlgorithm, exactColors] : theme.defaultAlgorithm,
    token: { ...look.token, ...layoutOverrides.token, ...(reduceMotion ? { motion: false } : {}) },
    components: { ...look.components, ...layoutOverrides.components },
    cssVar: { prefix: 'ant', key: FRAMEWORK_VARIABLES },
    inherit: false,
  }
}
