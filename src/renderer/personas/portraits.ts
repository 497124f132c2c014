import gorran from './portraits/gorran.svg'
import hadrel from './portraits/hadrel.svg'
import ilvo from './portraits/ilvo.svg'
import ithra from './portraits/ithra.svg'
import lumo from './portraits/lumo.svg'
import oskin from './portraits/oskin.svg'
import penfra from './portraits/penfra.svg'
import truvo from './portraits/truvo.svg'
import wescot from './portraits/wescot.svg'

export const PERSONA_PORTRAIT_URLS = {
  oskin,
  truvo,
  lumo,
  penfra,
  ithra,
  ilvo,
  hadrel,
  wescot,
}

export const OSKIN_PORTRAIT_URL = oskin

/** Portraits of agents that only the registries of some Cores know. */
export const REGISTRY_PORTRAIT_URLS: ReadonlyMap<string, string> = new Map([['gorran', gorran]])
