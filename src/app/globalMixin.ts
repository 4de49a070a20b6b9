/*
 * Gives every component of the app the questions about rights and agent version for the screen it
 * stands on, plus the title helpers. Each question method hands its arguments to `questionsIn`
 * with the scope injected from `screenScope`; where no ancestor provides one, the scope is an
 * empty object.
 */
import type { ComponentOptions } from 'vue'
import { questionsIn, type ScreenScope } from '@/core/access/permissions'
import { mapTitleIcon, mapTitleModEcosystem, mapTitleName } from '@/core/titles/titles'

type Questions = ReturnType<typeof questionsIn>

interface OnScreen {
  _screenScope: ScreenScope
}

/** What every template may ask: the rights on its own screen, the version of its agent, and titles. */
export const globalMixin: ComponentOptions = {
  inject: { _screenScope: { from: 'screenScope', default: {} } },
  methods: {
    // The scope is read at each call, so the answer follows what is injected at that moment.
    hasPermission(this: OnScreen, ...question: Parameters<Questions['hasPermission']>) {
      return questionsIn(this._screenScope).hasPermission(...question)
    },
    hasPermissions(this: OnScreen, ...question: Parameters<Questions['hasPermissions']>) {
      return questionsIn(this._screenScope).hasPermissions(...question)
    },
    hasAnyPermission(this: OnScreen, ...question: Parameters<Questions['hasAnyPermission']>) {
      return questionsIn(this._screenScope).hasAnyPermission(...question)
    },
    agentIsAtLeast(this: OnScreen, ...question: Parameters<Questions['agentIsAtLeast']>) {
      return questionsIn(this._screenScope).agentIsAtLeast(...question)
    },
    mapTitleName,
    mapTitleIcon,
    mapTitleModEcosystem,
  },
}

declare module 'vue' {
  // Typing alone: a question added to `questionsIn` type-checks in templates at once, but exists
  // there only after it gets a method above.
  interface ComponentCustomProperties extends Questions {
    mapTitleName: typeof mapTitleName
    mapTitleIcon: typeof mapTitleIcon
    mapTitleModEcosystem: typeof mapTitleModEcosystem
  }
}
