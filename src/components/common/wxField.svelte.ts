import { getContext, setContext } from 'svelte';

/** What a `WxField` tells the control inside it. The members are read live. */
export interface WxFieldContext {
  readonly controlId: string;
  readonly labelId: string;
  readonly describedBy: string;
  readonly invalid: boolean;
}

const KEY = 'wx-field';

export const provideWxField = (field: WxFieldContext) => setContext(KEY, field);

/** What `WxInput` and `WxTextarea` take alike. */
export interface WxControlProps {
  value?: string;
  id?: string;
  maxlength?: number;
  className?: string;
  /** A word of the page's own for the look. */
  state?: string;
  invalid?: boolean;
  success?: boolean;
  oninput?: (value: string, event: Event) => void;
  onchange?: (value: string, event: Event) => void;
  onfocus?: (event: FocusEvent) => void;
  onblur?: (event: FocusEvent) => void;
  'aria-labelledby'?: string | null;
  'aria-describedby'?: string | null;
}

const NO_ATTRIBUTES = {
  className: undefined,
  state: undefined,
  invalid: undefined,
  success: undefined,
};

/** A text control of the phone kit: how it looks, and how it hangs together with the field around it. */
export class WxControl {
  #props: () => WxControlProps;
  #setValue: (value: string) => void;
  #field = getContext<WxFieldContext | undefined>(KEY);
  #focused = $state(false);
  readonly #invalid = $derived.by(() => Boolean(this.#props().invalid || this.#field?.invalid));

  constructor(props: () => WxControlProps, setValue: (value: string) => void) {
    this.#props = props;
    this.#setValue = setValue;
  }

  /** The marks that the stylesheet reads. */
  readonly look = $derived.by(() => {
    const { success, state, value } = this.#props();
    const word =
      (this.#invalid && 'error') ||
      (success && 'success') ||
      state ||
      (this.#focused && 'focus') ||
      (value && 'filled') ||
      undefined;
    return {
      'data-state': word,
      'data-invalid': this.#invalid ? 'true' : undefined,
      'data-success': success ? 'true' : undefined,
    };
  });

  /** All that the element carries besides its look: the page's own attributes, ids, listeners. */
  readonly attributes = $derived.by(() => {
    const props = this.#props();
    const describedBy = [props['aria-describedby'], this.#field?.describedBy];
    const take = (hear: WxControlProps['oninput']) => (event: Event) => {
      const { value } = event.currentTarget as HTMLInputElement | HTMLTextAreaElement;
      this.#setValue(value);
      hear?.(value, event);
    };
    return {
      ...props,
      ...NO_ATTRIBUTES,
      id: props.id || this.#field?.controlId || undefined,
      'aria-invalid': this.#invalid ? ('true' as const) : undefined,
      'aria-labelledby': props['aria-labelledby'] || this.#field?.labelId || undefined,
      'aria-describedby': describedBy.filter(Boolean).join(' ') || undefined,
      oninput: take(props.oninput),
      onchange: take(props.onchange),
      onfocus: (event: FocusEvent) => {
        this.#focused = true;
        props.onfocus?.(event);
      },
      onblur: (event: FocusEvent) => {
        this.#focused = false;
        props.onblur?.(event);
      },
    };
  });
}
