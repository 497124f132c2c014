import type { ComponentType, ReactNode } from 'react'
import { CoreIsAway } from './CoreIsAway.tsx'
import { useIsCoreAway } from './core-connection.ts'
import { lazyScreen } from './lazy-screen.tsx'
import type { ScreenProps, View } from './view.ts'

const screens = new Map<View, ComponentType<ScreenProps>>()

export function ViewScreen({ view, ...props }: ScreenProps & { view: View }) {
  const Screen = screens.get(view) ?? lazyScreen(view.load)
  screens.set(view, Screen)
  const screen = <Screen {...props} />
  return view.isOfCore ? <WhileCoreIsThere>{screen}</WhileCoreIsThere> : screen
}

function WhileCoreIsThere({ children }: { children: ReactNode }) {
  return useIsCoreAway() ? <CoreIsAway /> : children
}
