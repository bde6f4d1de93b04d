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
export const useWxField = () => getContext<WxFieldContext | undefined>(KEY);

/** What `WxInput` and `WxTextarea` have in common besides the text itself. */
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

/** The look of a control, and how it hangs together with the field around it. */
export function wxControlMarks(
  props: WxControlProps,
  field: WxFieldContext | undefined,
  focused: boolean,
) {
  const invalid = Boolean(props.invalid || field?.invalid);
  const state =
    (invalid && 'error') ||
    (props.success && 'success') ||
    props.state ||
    (focused && 'focus') ||
    (props.value && 'filled') ||
    undefined;
  const describedBy = [props['aria-describedby'], field?.describedBy].filter(Boolean).join(' ');
  return {
    look: {
      'data-state': state,
      'data-invalid': invalid ? 'true' : undefined,
      'data-success': props.success ? 'true' : undefined,
    },
    control: {
      id: props.id || field?.controlId || undefined,
      'aria-invalid': invalid ? ('true' as const) : undefined,
      'aria-labelledby': props['aria-labelledby'] || field?.labelId || undefined,
      'aria-describedby': describedBy || undefined,
    },
  };
}
