/*
 * Renders the gallery page for the simplest components, mostly as fixed samples inside named
 * examples. Button variants, icons and colour swatches come from lists, so a new entry in one of
 * them adds a sample without a change to the markup. Two boolean states make the rest interactive:
 * one lets the Save button go through a simulated wait, the other mounts and unmounts the sticky
 * button. Nothing here loads or stores data.
 */
import { useState } from "react";
import { ICONS } from "../../display/icons.ts";
import {
  UiActionRow,
  UiBackButton,
  UiBadge,
  UiButton,
  UiChip,
  UiDivider,
  UiIcon,
  type UiIconName,
  UiRoundIconButton,
  UiStickyButton,
  UiText,
  uiTheme,
} from "../../index.ts";
import { Example } from "../example.tsx";

export const title = "Basics";

/**
 * The literal types kept by "as const" let each entry pass as the type property of UiButton; a
 * plain string array would not. Each entry gives one row of three buttons and is also that row's
 * React key, so entries must be unique.
 */
const buttonTypes = ["solid", "light", "text"] as const;
/**
 * Object.keys returns plain strings, hence the cast, which also means the compiler does not check
 * the extra name for a typing mistake. The names later serve as React keys, so the added one must
 * not be a key of ICONS as well.
 */
const iconNames = [...Object.keys(ICONS), "FastCheckin"] as UiIconName[];

export default function Basics() {
  const [loading, setLoading] = useState(false);
  // Flipped by the light button and set to false by the sticky button itself. UiStickyButton is
  // mounted only while this is true.
  const [sticky, setSticky] = useState(false);
  // Simulates a request without a server: the Save button gets its loading state at once and loses
  // it after 2000 ms, whatever happens in between.
  const save = () => {
    setLoading(true);
    setTimeout(() => setLoading(false), 2000);
  };
  // The swatches at the end build their CSS variable names from the theme's keys. A key "gold"
  // gives the background --ui-color-gold and the text colour --ui-on-gold, so a theme colour needs
  // both variables for its swatch to show the intended pair.
  return (
    <>
      <Example name="UiButton">
        {buttonTypes.map((type) => (
          <div key={type} className="gallery-row">
            <UiButton type={type}>Book</UiButton>
            <UiButton type={type} link>
              Details
            </UiButton>
            <UiButton type={type} danger icon="TrashCanLight">
              Cancel
            </UiButton>
          </div>
        ))}
      </Example>
      <Example name="UiButton: sizes and states" row>
        <UiButton size="small">Small</UiButton>
        <UiButton>Normal</UiButton>
        <UiButton size="big">Big</UiButton>
        <UiButton disabled>Disabled</UiButton>
        <UiButton loading={loading} onClick={save}>
          Save
        </UiButton>
        <UiButton loading>Sending</UiButton>
        <UiButton width="100%">A long label in another language that takes a second line on a phone</UiButton>
      </Example>
      <Example name="UiRoundIconButton, UiBackButton, UiStickyButton" row>
        <UiRoundIconButton label="Add a family member" icon="PlusSolid" iconSize="large" />
        <UiRoundIconButton label="Edit" icon="PenSolid" color="alice_blue" iconColor="chinese_blue" />
        <UiBackButton>Back to the list</UiBackButton>
        <UiButton type="light" onClick={() => setSticky(!sticky)}>
          Show or hide the sticky button
        </UiButton>
        {sticky && <UiStickyButton onClick={() => setSticky(false)}>Continue</UiStickyButton>}
      </Example>
      <Example name="UiActionRow">
        <UiActionRow icon="PlusSolid" onClick={() => {}}>
          Add a document
        </UiActionRow>
        <UiActionRow icon="CircleCheckLight">All documents are there</UiActionRow>
      </Example>
      <Example name="UiText">
        <UiText size="xl" weight="bold">
          Your appointment
        </UiText>
        <UiText size="large" weight="semiBold">
          Dermatology
        </UiText>
        <UiText size="medium">Please come ten minutes early.</UiText>
        <UiText color="text_light" icon={{ name: "LocationDotLight", color: "primary" }}>
          Via Roma 12, ground floor
        </UiText>
        <UiText color="text_light" blankIcon>
          Lift at the back entrance
        </UiText>
        <UiText onClick={() => {}}>Show on the map</UiText>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
        <UiText dangerouslySetInnerHTML="Bring your <strong>insurance card</strong>." />
        {(["success", "warning", "danger"] as const).map((color) => (
          <UiText key={color} color={color}>
            Text in the colour {color}
          </UiText>
        ))}
      </Example>
      <Example name="UiDivider, UiBadge, UiChip">
        <UiDivider />
        <UiDivider>or</UiDivider>
        <div className="gallery-row">
          <UiText>Left</UiText>
          <UiDivider type="vertical" />
          <UiText>Right</UiText>
        </div>
        <div className="gallery-row">
          <UiBadge>New</UiBadge>
          <UiBadge color="#8870D5">Online</UiBadge>
          <UiBadge color="#FAE9A1">Walk-in</UiBadge>
        </div>
        <UiChip color="success_light" data={{ label: "Paid", color: "success", icon: "CheckSolid" }} />
        <UiChip color="anti_flash_white" data={{ label: "Video call", color: "medium_purple", icon: "VideoLight" }} />
        <UiChip color="medium_champagne" data={{ label: "Favourite", color: "gold", icon: "StarSolid" }} />
        <UiChip data={{ label: "Closed" }} />
      </Example>
      <div className="gallery-wide">
        <Example name="UiIcon">
          <div className="gallery-icons">
            {iconNames.map((name) => (
              <div key={name}>
                <UiIcon name={name} size="xl" />
                {name}
              </div>
            ))}
          </div>
        </Example>
      </div>
      <div className="gallery-wide">
        <Example name="Colours, each with the text that stands on it">
          <div className="gallery-colors">
            {Object.keys(uiTheme.colors).map((name) => (
              <div key={name} style={{ background: `var(--ui-color-${name})`, color: `var(--ui-on-${name})` }}>
                {name}
              </div>
            ))}
          </div>
        </Example>
      </div>
    </>
  );
}
