import type { TrustedTypePolicy, TrustedTypesWindow } from 'trusted-types/lib/index.js';

/** Markup, or the address of a script. */
type Guarded = 'createHTML' | 'createScriptURL';

/**
 * Makes the function by which one place of the code puts texts where the page's content policy lets no plain text
 * go. The policy knows that place by its name. A rule may refuse a text by throwing.
 */
export function trustedTexts(kind: Guarded, name: string, rule = (text: string): string => text) {
  let policy: TrustedTypePolicy | undefined;
  return (text: string): string => {
    const { trustedTypes } = window as unknown as TrustedTypesWindow;
    policy ??= trustedTypes?.createPolicy(name, { [kind]: rule }) as TrustedTypePolicy | undefined;
    // The types of the page's own operations know texts only.
    return (policy ? policy[kind](text) : rule(text)) as string;
  };
}
